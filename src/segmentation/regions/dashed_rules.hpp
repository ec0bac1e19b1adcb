#pragma once

#include "segmentation/segmented_text.hpp"

#include <cstdint>
#include <vector>

namespace ocr_asian {

// Leaves out the dashes and dots of rules and frames. Dots that lead from one text to another stay.
void remove_dashed_rules(std::vector<std::int32_t>& atoms, const AsianBasicSegmentedText& text, double character_size);

}
