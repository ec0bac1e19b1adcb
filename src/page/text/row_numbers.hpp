#pragma once

#include <cstdint>
#include <vector>

namespace ocr {

class BasicOCRResult;

// The prices of a receipt or the page numbers of a table of contents: each goes to the end of the line that stands in its row, however
// far away, and leaves the list.
void join_numbers_with_rows(BasicOCRResult& result, std::vector<std::int32_t>& lines);

}
