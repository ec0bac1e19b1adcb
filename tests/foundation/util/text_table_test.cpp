#include "foundation/util/text_table.hpp"

#include <gtest/gtest.h>

#include <sstream>

namespace {

using common::WideTextTable;

TEST(TextTable, PrintsLabelledTablesForTheDebugLogs)
{
	common::TextTable table(2, 2, true, false, true);
	table.column_labels = {"index", "x"};
	table.row_labels = {"a", "long"};
	table.set_cell(0, 0, "1\t2");
	table.set_cell(1, 1, "\xC3\xA9"); // two bytes, two columns
	std::ostringstream out;
	out << table;
	EXPECT_EQ(out.str(),
		"     | index x \n"
		"-----|---------\n"
		"a    |1 2     \n"
		"long |      \xC3\xA9\n");
}

TEST(TextTable, MayHaveLabelsWithoutBars)
{
	common::TextTable table(1, 1, true, false, false);
	table.column_labels = {"head"};
	table.row_labels = {"row"};
	EXPECT_EQ(table.print(), "     head\n\nrow \n    \n");
}

TEST(TextTable, DrawsAGridWhenAsked)
{
	WideTextTable table(2, 1, false, true, true);
	table.cells = {{u"ab"}, {u"c"}};
	EXPECT_EQ(table.print(), u"-- + - + \nab | c\n-- + - + \n");
	table.grid = false;
	EXPECT_EQ(table.print(), u"ab \n c\n");
	EXPECT_EQ(WideTextTable(0, 1, false, true, true).print(), u"\n\n\n");
}

TEST(TextTable, HasNoRulesWithinACell)
{
	WideTextTable table(2, 2, false, true, true);
	table.cells = {{u"abcde", u"x"}, {u"", u"y"}};
	table.column_spans[0][0] = 2;
	table.row_spans[1][0] = 2;
	EXPECT_EQ(table.print(),
		u"--- + -- + \n"
		u"abcde   \n"
		u"--- +    + \n"
		u"x   | y \n"
		u"--- + -- + \n");
}

TEST(TextTable, SpansEndAtTheEdge)
{
	WideTextTable table(1, 1, false, true, true);
	table.cells = {{u"abc"}};
	const std::u16string expected = table.print();
	table.column_spans = {{5}};
	table.row_spans = {{5}};
	EXPECT_EQ(table.print(), expected);
}

}
