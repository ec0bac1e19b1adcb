#include "segmentation/lines/line_steps.hpp"
#include "tests/segmentation/lines/drawn_page.hpp"

#include <gtest/gtest.h>

#include <string>

namespace ocr_rnn {
namespace {

using common::TextDirection;
using test_support::Boxes;
using test_support::draw_letters;
using test_support::DrawnPage;

TEST(ColinearLines, ALineIsJoinedWithItsRest)
{
	struct Case
	{
		std::string name;
		std::vector<Boxes> rest;
		bool is_merged = false;
		Boxes bar{};
		std::int32_t nb_letters = 5;
		TextDirection direction = TextDirection::horizontal;
	};
	const std::vector<Case> cases{
		// the line ends in column 183
		{"near", {draw_letters(190, 100, 2)}, true},
		{"a few letters farther away", {draw_letters(200, 100, 3)}},
		{"many letters farther away", {draw_letters(200, 100, 4)}, true},
		{"too far away", {draw_letters(210, 100, 4)}},
		{"three pixels lower", {draw_letters(200, 103, 4)}, true},
		{"four pixels lower", {draw_letters(200, 104, 4)}},
		{"two lines", {draw_letters(200, 100, 4, 14), draw_letters(200, 116, 4, 14)}},
		{"much smaller", {draw_letters(190, 110, 5, 9)}},
		{"behind a bar", {draw_letters(200, 100, 4)}, false, {{193, 300, 190, 10}}},
		{"short line", {draw_letters(170, 100, 2)}, false, {}, 4},
		{"columns", {draw_letters(190, 100, 2)}, false, {}, 5, TextDirection::vertical},
	};
	for (const auto& [name, rest, is_merged, bar, nb_letters, direction] : cases) {
		const Boxes letters = draw_letters(100, 100, nb_letters);
		std::vector<Boxes> lines = rest;
		lines.push_back(letters);
		DrawnPage page({lines, {}, bar, direction});
		merge_colinear_lines(page.context, page);
		EXPECT_EQ(page.are_one_line(letters.front(), rest.front().front()), is_merged) << name;
	}
}

}
}
