#pragma once

#include "segmentation/asian/line_finder.hpp"

#include <vector>

namespace ocr {
class MetaData;
}

namespace ocr_asian {

// The lines of a whole page, which may have pictures, tables, columns, and text of both directions. Sets the direction of the text.
std::vector<FoundLine> find_page_lines(AsianBasicSegmentedText& text, LineFinder& finder, ocr::MetaData& metadata);

}
