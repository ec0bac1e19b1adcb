#include "segmentation/lines/line_steps.hpp"
#include "tests/segmentation/lines/drawn_page.hpp"

#include <gtest/gtest.h>

#include <string>

namespace ocr_rnn {
namespace {

using test_support::Boxes;
using test_support::draw_letters;
using test_support::DrawnPage;

TEST(Diacritics, MarksJoinTheNearestLine)
{
	const Boxes letters = draw_letters(100, 100, 5);
	struct Case
	{
		std::string name;
		common::PixelBox mark;
		bool is_merged_picture = false;
		bool is_merged_line = false;
		Boxes other_line{};
	};
	const std::vector<Case> cases{
		{"above", {103, 97, 100, 94}, true, true},
		{"below", {103, 136, 100, 133}, true, true},
		{"too far away", {103, 95, 100, 92}},
		{"longer than the line is high", {131, 97, 100, 94}, false, true},
		{"nearer to another line", {103, 97, 100, 94}, false, false, draw_letters(100, 62, 5)},
	};
	for (const auto& [name, mark, is_merged_picture, is_merged_line, other_line] : cases) {
		for (const bool is_picture : {true, false}) {
			std::vector<Boxes> lines{letters};
			if (!other_line.empty())
				lines.push_back(other_line);
			if (!is_picture)
				lines.push_back({mark});
			DrawnPage page({lines, is_picture ? Boxes{mark} : Boxes{}});
			merge_diacritics_to_lines(page);
			EXPECT_EQ(page.are_one_line(mark, letters.front()), is_picture ? is_merged_picture : is_merged_line) << name << is_picture;
		}
	}
}

}
}
