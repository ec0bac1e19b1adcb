#include "page/text/line_order.hpp"

#include "tests/page/page_of_lines.hpp"

#include <numeric>

namespace {

using namespace test_support;
using common::Box;

std::string put_in_order(const std::vector<LineOfText>& texts)
{
	const PageOfLines page(texts);
	std::vector<std::int32_t> lines(texts.size());
	std::iota(lines.begin(), lines.end(), 0);
	sort_lines_in_reading_order(lines, ocr::make_line_order_context(page), {});
	std::string order;
	for (const std::int32_t line : lines)
		order += static_cast<char>(page.get_line_text(line).front());
	return order;
}

TEST(LineOrderTest, LinesComeBehindWhatStandsAboveAndLeftOfThem)
{
	const LineOfText heading = {u"X", box_at(100, 0, 500, 50)};
	const LineOfText left = {u"A", box_at(100, 105, 200, 50)};
	const LineOfText right = {u"B", box_at(350, 100, 200, 50)};
	struct Case
	{
		const char* what;
		std::vector<LineOfText> lines;
		const char* expected;
	};
	for (const Case& c : {
			 Case{"none", {}, ""},
			 Case{"one", {left}, "A"},
			 Case{"the left one of a row, though it begins lower", {right, left, heading}, "XAB"},
			 Case{"nothing goes before the first line", {left, right}, "BA"},
			 Case{"steps", {heading, {u"C", box_at(500, 100, 90, 50)}, {u"A", box_at(100, 120, 90, 50)}, {u"B", box_at(300, 140, 90, 50)}},
				 "XABC"},
			 Case{"rows apart by more than a line", {{u"B", box_at(0, 400, 90, 50)}, {u"A", box_at(500, 0, 90, 50)}}, "AB"},
			 Case{"a circle: B above C, C left of A, A left of B",
				 {heading, {u"A", box_at(100, 40, 90, 120)}, {u"B", box_at(200, 20, 90, 70)}, {u"C", box_at(0, 100, 90, 50)}}, "XCAB"},
		 })
		EXPECT_EQ(put_in_order(c.lines), c.expected) << c.what;
}

TEST(LineOrderTest, FarLinesGoByHeightWhenListsBecomeOne)
{
	struct Case
	{
		double gap;
		bool is_left_one_first;
	};
	for (const Case& c : {Case{999, true}, Case{1000, false}}) { // 20 heights
		const PageOfLines page({{u"left", box_at(0, 5, 100, 50)}, {u"right", box_at(100 + c.gap, 0, 100, 50)}});
		EXPECT_EQ(ocr::is_read_before(0, 1, ocr::make_line_order_context(page)), c.is_left_one_first) << c.gap;
	}
}

}
