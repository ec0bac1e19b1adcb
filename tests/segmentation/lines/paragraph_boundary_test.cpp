#include "segmentation/lines/paragraph_boundary.hpp"

#include "tests/segmentation/lines/drawn_page.hpp"

#include <gtest/gtest.h>

#include <string>

namespace ocr_rnn {
namespace {

using test_support::Boxes;
using test_support::draw_letters;
using test_support::DrawnPage;

constexpr std::int32_t pitch = 20;
constexpr std::int32_t height = 30;
constexpr std::int32_t row_pitch = 50;

// Letters on both sides of a gap.
struct Row
{
	std::int32_t nb_left = 12; // 25 go on over the gap
	std::int32_t nb_right = 12;
	std::int32_t indent = 0; // of the right ones, in letters

	Boxes draw_left(std::int32_t top) const { return draw_letters(100, top, nb_left, height); }
	Boxes draw_right(std::int32_t top, std::int32_t gap) const
	{
		return draw_letters(100 + pitch * 11 + 3 + gap + pitch * indent, top, nb_right, height);
	}
};

const Row through{25, 0};

bool is_boundary(const std::vector<Row>& rows, std::size_t row, std::int32_t gap, double distance_between_lines)
{
	const auto top_of = [](std::size_t i) { return static_cast<std::int32_t>(100 + row_pitch * i); };
	std::vector<Boxes> lines;
	for (std::size_t i = 0; i < rows.size(); ++i) {
		lines.push_back(rows[i].draw_left(top_of(i)));
		if (rows[i].nb_right > 0)
			lines.push_back(rows[i].draw_right(top_of(i), gap));
	}
	DrawnPage page({lines});
	const Boxes left = rows[row].draw_left(top_of(row));
	const Boxes right = rows[row].draw_right(top_of(row), gap);
	return goes_through_paragraph_boundary(
		page[left.back()], page[right.front()], page.get_tree(Category::all), distance_between_lines, {});
}

TEST(ParagraphBoundary, LooksForMarginsAboveAndBelow)
{
	constexpr std::int32_t small_gap = 20;
	constexpr std::int32_t gutter = 40; // not yet wide in itself
	constexpr std::int32_t wide_gap = 80;
	struct Case
	{
		std::string name;
		std::vector<Row> rows;
		std::size_t row;
		std::int32_t gap;
		bool is_boundary;
	};
	const std::vector<Case> cases = {
		{"columns", {{}, {}, {}}, 1, gutter, true},
		{"first row of columns", {{}, {}, {}}, 0, gutter, true},
		{"last row of columns", {{}, {}, {}}, 2, gutter, true},
		{"only the right side has a margin", {{8}, {}, {8}}, 1, gutter, true},
		{"only the left side has one", {{12, 12, 3}, {}, {12, 12, 3}}, 1, gutter, true},
		{"between two words", {{}, {}, {}}, 1, small_gap, false},
		{"one row", {{}}, 0, gutter, false},
		{"one row with a gap narrower than two characters", {{}}, 0, 50, false},
		{"one row with a wide gap", {{}}, 0, wide_gap, true},
		{"a wide gap in a text", {through, {}, through}, 1, wide_gap, false},
		{"first line of a paragraph", {{12, 12, 2}, {}, {}}, 0, gutter, true},
	};
	for (const auto& [name, rows, row, gap, expected] : cases) {
		EXPECT_EQ(is_boundary(rows, row, gap, 0), expected) << name;
		EXPECT_EQ(is_boundary(rows, row, gap, row_pitch - height), expected) << name;
	}
}

TEST(ParagraphBoundary, FindsTheMarginBelowAnIndentedLine)
{
	constexpr std::int32_t gap = 23; // not wide in itself, with the indent neither
	const Row indented{12, 12, 1};
	const Row ragged{8}; // only the right side has a margin
	EXPECT_TRUE(is_boundary({indented, ragged, ragged, ragged}, 0, gap, row_pitch - height));
	EXPECT_FALSE(is_boundary({indented, ragged}, 0, gap, row_pitch - height)); // one line is no paragraph
}

}
}
