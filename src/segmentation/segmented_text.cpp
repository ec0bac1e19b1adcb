#include "segmentation/segmented_text.hpp"

namespace ocr_asian {

common::TextDirection AsianBasicSegmentedText::get_line_direction(std::int32_t line) const
{
	const common::TextDirection direction = at(lines, line).direction;
	return direction == common::TextDirection::unknown ? text_direction : direction;
}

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
	character_size = 0.0;
}

}
