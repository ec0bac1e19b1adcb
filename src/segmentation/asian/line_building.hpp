#pragma once

#include "segmentation/asian/line_finder.hpp"

#include <vector>

namespace common {
struct PreproFunctionTable;
}

namespace ocr_asian {

// Adds the lines to the text, with their words and blobs. Their atoms give way to new ones.
void build_lines(AsianBasicSegmentedText& text, const std::vector<FoundLine>& lines, common::LanguageTag language,
	const NearestNeighborSettings& settings, const common::PreproFunctionTable& prepro_functions);

}
