#pragma once

#include "segmentation/segmented_text.hpp"

namespace ocr_asian {

// Leaves out frames around a word or two and lines below them, which are too short for rules of the page. The words stay. The sides of
// higher ones, around a note, become bars.
void remove_small_frames(AtomList& atoms, AsianBasicSegmentedText& text, double character_size);

}
