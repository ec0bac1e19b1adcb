#include "page/table/blocks/table_block.hpp"

#include "tests/page/page_of_lines.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <string>
#include <vector>

namespace {

using test_support::box_at;
using test_support::LineOfText;

// Lines are 40 pixels high.
std::vector<LineOfText> make_grid(int nb_rows, int nb_columns, double left = 200, double top = 1000)
{
	std::vector<LineOfText> cells;
	for (int row = 0; row < nb_rows; ++row)
		for (int column = 0; column < nb_columns; ++column)
			cells.push_back({u"売上高の表", box_at(left + column * 300, top + row * 60, 200, 40)});
	return cells;
}

constexpr std::u16string_view prose = u"朝早く起きて窓を開けると、庭の木に小さな鳥が来て歌をうたっていたので、しばらくの間それを聞いていた。";

std::vector<LineOfText> make_prose(int nb_lines, double left, double top, double width)
{
	std::vector<LineOfText> lines;
	for (int i = 0; i < nb_lines; ++i)
		lines.push_back({prose.substr(0, static_cast<std::size_t>(width / 40)), box_at(left, top + i * 60, width, 40)});
	return lines;
}

std::vector<LineOfText> join(std::vector<LineOfText> lines, const std::vector<std::vector<LineOfText>>& others)
{
	for (const std::vector<LineOfText>& other : others)
		lines.insert(lines.end(), other.begin(), other.end());
	return lines;
}

// The lines of each block that is found, by their ids.
std::vector<std::vector<std::int32_t>> detect(const std::vector<LineOfText>& texts)
{
	const test_support::PageOfLines page(texts);
	std::vector<std::int32_t> ids;
	for (const std::int32_t line : page.lines_of(page.first_zone))
		ids.push_back(line);
	ocr::BlockLineSet set = ocr::build_block_lines(page, ids, 0.0);
	const std::vector<ocr::TextColumn> columns = ocr::build_text_columns(set);
	std::vector<std::vector<std::int32_t>> found;
	for (const ocr::TableBlock& block : ocr::detect_table_blocks(set, columns, common::DebugLog("/tmp/blocks.html"))) {
		std::vector<std::int32_t>& lines = found.emplace_back();
		for (const std::int32_t line : block.lines) {
			lines.push_back(set.lines[line].line_id);
			EXPECT_FALSE(set.lines[line].is_free());
		}
		std::ranges::sort(lines);
	}
	return found;
}

std::vector<std::int32_t> ids_from(std::int32_t first, std::int32_t count)
{
	std::vector<std::int32_t> ids(count);
	std::iota(ids.begin(), ids.end(), first);
	return ids;
}

using Blocks = std::vector<std::vector<std::int32_t>>;

TEST(TableBlockTest, FindsCellsAmongText)
{
	EXPECT_EQ(detect(make_grid(5, 4)), Blocks{ids_from(0, 20)});
	EXPECT_EQ(detect(join(make_grid(5, 4), {make_prose(3, 200, 700, 1900), make_prose(4, 200, 1400, 1900)})), Blocks{ids_from(0, 20)});
	EXPECT_EQ(detect(make_grid(2, 4)), Blocks{});
	EXPECT_EQ(detect(make_grid(4, 2)), Blocks{});
	EXPECT_EQ(detect({}), Blocks{});
}

TEST(TableBlockTest, ColumnsOfTextAreNoTable)
{
	EXPECT_EQ(detect(join({}, {make_prose(30, 200, 300, 600), make_prose(30, 900, 300, 600), make_prose(30, 1600, 300, 600)})), Blocks{});
}

}
