#pragma once

#include "page/table/cell_bands.hpp"

// Rows without rules between them, whose cells may have several lines: a text goes on below a line that had no room for its next word.
namespace ocr {

class OCRResult;

CellBand join_texts(const OCRResult& result, const CellBand& band); // lines that go on become one cell with those above them

// Texts that begin beside the labels at their left, all columns at once. Columns of running text begin their paragraphs anywhere.
bool is_table_of_texts(const OCRResult& result, const CellBand& columns);

}
