#pragma once

#include "page/table/blocks/table_block.hpp"

namespace ocr {

// Tables of long texts, which the search for short lines passes over.
std::vector<TableBlock> detect_blocks_of_texts(BlockLineSet& set);

}
