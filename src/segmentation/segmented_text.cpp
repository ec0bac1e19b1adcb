#include "segmentation/segmented_text.hpp"

#include <cstddef>

namespace ocr_asian {

void AsianBasicSegmentedText::clear_all_blobs_words_and_lines()
{
	blobs.clear();
	words.clear();
	lines.clear();
}

void AsianBasicSegmentedText::clear_segmented_text()
{
	clear_all_blobs_words_and_lines();
	images.clear();
	atoms.clear();
	bars.clear();
	binarized_image = nullptr;
	grey_image = nullptr;
	cleaned_page = {};
}

}
