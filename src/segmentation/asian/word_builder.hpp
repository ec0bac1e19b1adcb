#pragma once

#include "segmentation/segmented_text.hpp"

#include <cstdint>
#include <vector>

namespace ocr_asian {

struct BlobLimits
{
	std::int32_t max_nb_atoms = 4;
	double max_width_height_ratio = 2.5; // to the height of the word; only for blobs of three atoms and more
};

// Adds a word to the text, with a blob for each run of its atoms that may be a character. There must be an atom.
// Every way to cut the word is a path through the blobs.
std::int32_t build_word(
	AsianBasicSegmentedText& text, std::vector<std::int32_t> atoms, std::int32_t next_word, bool is_vertical, const BlobLimits& limits);

}
