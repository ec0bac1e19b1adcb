#include "page/table/cell_grid.hpp"

#include "page/table/table_stages.hpp"
#include "tests/page/page_of_lines.hpp"

#include <gtest/gtest.h>

#include <vector>

namespace {

using namespace test_support;

// Three rows of two texts, 60 pixels apart
TEST(CellGridTest, RulesLieOnTheBarsBetweenRows)
{
	struct Case
	{
		const char* what;
		std::vector<int> bars;
		std::vector<std::int32_t> rules;
	};
	const std::vector<Case> cases = {
		{"none", {}, {100, 170, 270, 340}},
		{"one", {185}, {100, 185, 270, 340}},
		{"a double rule", {185, 170}, {100, 170, 270, 340}},
		{"an empty row between two", {162, 178}, {100, 162, 178, 270, 340}},
		{"one below the table, 3 pixels thick", {380}, {100, 170, 270, 382}},
	};
	for (const Case& c : cases) {
		std::vector<LineOfText> texts;
		for (const int top : {100, 200, 300})
			for (const int left : {100, 300})
				texts.push_back({u"表", box_at(left, top, 40, 40)});
		std::vector<common::StraightLine> bars;
		for (const int y : c.bars)
			bars.push_back(rule({100, y}, {340, y}));
		PageOfLines page(texts, bars);
		const common::DebugLog log;
		ocr::PageTableContext context{.result = page, .direction = common::TextDirection::horizontal, .log = log};
		ocr::TableCandidate table{.line_height = 10, .lines = {0, 1, 2, 3, 4, 5}};
		for (std::size_t bar = 0; bar < bars.size(); ++bar)
			add_bar(context, table, static_cast<std::int32_t>(bar));
		update_frame_box(context, table);
		create_table_cells(context, table);
		EXPECT_TRUE(table.is_table) << c.what;
		std::vector<std::int32_t> rules;
		for (const ocr::TableRule& row : table.rows.rules)
			rules.push_back(row.position);
		EXPECT_EQ(rules, c.rules) << c.what;
	}
}

// Texts above and below the bar reach over it by 4 pixels. One of them has to be cut between the columns.
TEST(CellGridTest, ACutTextStaysOnItsSideOfABar)
{
	std::vector<LineOfText> texts = {{u"表表  表表", box_at(100, 200, 150, 40)}};
	for (const int top : {160, 260, 320})
		for (const int left : {100, 200})
			texts.push_back({u"表表", box_at(left, top, 50, top == 160 ? 48 : 40)});
	PageOfLines page(texts, {rule({90, 204}, {260, 204})});
	const common::DebugLog log;
	ocr::PageTableContext context{.result = page, .direction = common::TextDirection::horizontal, .log = log};
	ocr::TableCandidate table{.line_height = 40, .lines = {0, 1, 2, 3, 4, 5, 6}};
	add_bar(context, table, 0);
	update_frame_box(context, table);
	create_table_cells(context, table);
	std::vector<std::int32_t> tops;
	for (const ocr::CandidateCell& cell : table.cells)
		tops.push_back(cell.rows.begin);
	EXPECT_EQ(tops, (std::vector<std::int32_t>{160, 160, 204, 204, 250, 250, 310, 310}));
}

}
