#pragma once

#include "page/table/blocks/table_block.hpp"

#include <optional>

namespace ocr {

PixelBox deskewed_bar_box(const BlockLineSet& set, std::int32_t bar);

// Blocks of level bars that stand one above another
TableBlock make_bar_block(const BlockLineSet& set, std::int32_t bar);
void take_bar(const BlockLineSet& set, TableBlock& block, std::int32_t bar);

// Looks upwards for two neighbouring bars between which there are no rows of a table. The lower one and all below it leave the block and
// are the answer.
std::optional<TableBlock> split_bar_block(const BlockLineSet& set, TableBlock& block);

}
