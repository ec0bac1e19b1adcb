#pragma once

#include "segmentation/segmented_text.hpp"

namespace ocr_asian {

// Leaves out frames around a word or two, which are too short for rules of the page. What they hold stays.
void remove_small_frames(AtomList& atoms, const AsianBasicSegmentedText& text, double character_size);

}
