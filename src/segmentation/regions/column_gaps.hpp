#pragma once

#include "segmentation/segmented_text.hpp"

#include <vector>

namespace ocr_asian {

// Parts lines that run across several columns of a page, or across a rule. `lines` follow each other down the page, or
// from column to column of vertical text. Answers the parts of each line in order along the text;
// most lines have but one. A full stop may come from another line.
std::vector<std::vector<AtomList>> part_lines_at_columns(
	const AsianBasicSegmentedText& text, const std::vector<AtomList>& lines, common::TextDirection direction);

}
