#pragma once

#include "segmentation/regions/character_sizes.hpp"
#include "segmentation/segmented_text.hpp"

namespace ocr_asian {

// Leaves out specks that lie farther from the text than any dot of it does. Many of them tell how large those within the text are,
// which go as well.
void remove_specks(AtomList& atoms, const AsianBasicSegmentedText& text, const CharacterSizes& sizes);

// Leaves out specks above and below the characters of a line, or beside those of a column.
void remove_specks_beside_line(
	AtomList& line, const AsianBasicSegmentedText& text, const CharacterSizes& sizes, common::TextDirection direction);

}
