#include "page/table/cell_grid.hpp"

#include <gtest/gtest.h>

#include <string>

namespace {

using namespace ocr;

// Along the axis from one rule to another, across it from one place to another.
struct Cell
{
	int first_rule;
	int end_rule;
	int begin_across;
	int end_across;
};

struct Case
{
	const char* name;
	const GridAxis& axis;
	std::vector<int> rules;
	std::vector<int> rules_with_bar;
	std::vector<Cell> cells;
	std::string expected_cells;
	std::vector<int> expected_rules;
};

TableCandidate make_candidate(const Case& c)
{
	TableCandidate candidate{.line_height = 20};
	TableAxis& table = candidate.*c.axis.table;
	for (const int position : c.rules)
		table.rules.push_back({.position = position, .index = static_cast<std::int32_t>(table.rules.size())});
	for (const int rule : c.rules_with_bar) {
		table.rules[static_cast<std::size_t>(rule)].includeBar = true;
		table.bars.push_back({.end = 1000, .position = c.rules[static_cast<std::size_t>(rule)], .thickness = 3});
	}
	for (const Cell& cell : c.cells) {
		TableRule& first = table.rules[static_cast<std::size_t>(cell.first_rule)];
		TableRule& end = table.rules[static_cast<std::size_t>(cell.end_rule)];
		++first.cells_starting;
		++end.cells_ending;
		CandidateCell& added = candidate.cells.emplace_back();
		added.*c.axis.cell = {.begin = first.position, .end = end.position, .first_rule = first.index, .end_rule = end.index};
		added.*c.axis.across = {.begin = cell.begin_across, .end = cell.end_across};
	}
	return candidate;
}

TEST(RuleCleanupTest, CellsGoFromWeakRulesToStrongOnes)
{
	const std::vector<Case> cases = {
		{"a short cell reaches down to where the next row starts", row_axis, {0, 50, 100, 200}, {},
			{{0, 1, 0, 10}, {0, 2, 10, 20}, {2, 3, 0, 10}, {2, 3, 10, 20}}, "0-100 0-100 100-200 100-200 ", {0, 100, 200}},
		{"but not to the last rule", row_axis, {0, 50, 100}, {}, {{0, 1, 0, 10}, {0, 2, 10, 20}}, "0-50 0-100 ", {0, 50, 100}},
		{"a late cell reaches up to where the last row ends", row_axis, {0, 100, 150, 200}, {},
			{{0, 1, 0, 10}, {0, 1, 10, 20}, {1, 3, 0, 10}, {2, 3, 10, 20}}, "0-100 0-100 100-200 100-200 ", {0, 100, 200}},
		{"rows pass other cells, up to a bar", row_axis, {0, 50, 80, 100, 200}, {3},
			{{0, 1, 0, 10}, {2, 4, 0, 10}, {3, 4, 10, 20}, {0, 3, 10, 20}}, "0-100 80-200 100-200 0-100 ", {0, 80, 100, 200}},
		{"a lone start goes left to where several start", column_axis, {0, 100, 130, 200}, {},
			{{0, 1, 0, 10}, {0, 1, 10, 20}, {1, 3, 0, 10}, {1, 3, 10, 20}, {2, 3, 20, 30}}, "0-100 0-100 100-200 100-200 100-200 ",
			{0, 100, 200}},
		{"or up to a neighbour", column_axis, {0, 100, 130, 200}, {}, {{0, 1, 0, 10}, {0, 1, 10, 20}, {2, 3, 0, 10}},
			"0-130 0-130 130-200 ", {0, 130, 200}},
		{"white that no cell fills goes to the one before it", column_axis, {0, 100, 150, 200}, {},
			{{0, 2, 10, 20}, {2, 3, 20, 40}, {0, 1, 0, 10}, {2, 3, 10, 20}, {1, 3, 0, 10}, {0, 1, 20, 40}},
			"0-150 150-200 0-100 150-200 100-200 0-150 ", {0, 100, 150, 200}},
		{"near rules become the one with more cells", row_axis, {0, 100, 105, 200}, {},
			{{0, 1, 0, 10}, {1, 3, 0, 10}, {0, 1, 10, 20}, {1, 3, 10, 20}, {0, 2, 20, 30}, {2, 3, 20, 30}},
			"0-100 100-200 0-100 100-200 0-100 100-200 ", {0, 100, 200}},
		{"the lower one when they are equal", row_axis, {0, 100, 105, 200}, {},
			{{0, 1, 0, 10}, {1, 3, 0, 10}, {0, 2, 20, 30}, {2, 3, 20, 30}}, "0-105 105-200 0-105 105-200 ", {0, 105, 200}},
		{"bars keep their rules apart", row_axis, {0, 100, 105, 200}, {1, 2}, {{0, 1, 0, 10}, {2, 3, 0, 10}}, "0-100 105-200 ",
			{0, 100, 105, 200}},
	};
	for (const Case& c : cases) {
		TableCandidate candidate = make_candidate(c);
		(&c.axis == &row_axis ? clean_row_rules : clean_column_rules)(candidate);
		std::string cells;
		for (const CandidateCell& cell : candidate.cells)
			cells += std::to_string((cell.*c.axis.cell).begin) + "-" + std::to_string((cell.*c.axis.cell).end) + " ";
		EXPECT_EQ(cells, c.expected_cells) << c.name;
		std::vector<int> rules;
		for (const TableRule& rule : (candidate.*c.axis.table).rules)
			rules.push_back(rule.position);
		EXPECT_EQ(rules, c.expected_rules) << c.name;
	}
}

}
