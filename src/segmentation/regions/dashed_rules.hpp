#pragma once

#include "segmentation/segmented_text.hpp"

namespace ocr_asian {

// Leaves out the dashes and dots of rules and frames. Dots that lead from one text to another stay.
void remove_dashed_rules(AtomList& atoms, const AsianBasicSegmentedText& text, double character_size);

}
