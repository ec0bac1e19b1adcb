#include "page/compliance_enforcer.hpp"

#include "page/zones.hpp"
#include "tests/page/page_of_lines.hpp"
#include "tests/support/files.hpp"

#include <gtest/gtest.h>

namespace {

using namespace test_support;

TEST(ComplianceEnforcerTest, TextStaysOnThePage)
{
	struct Case
	{
		common::Box zone;
		bool has_shape;
		common::Box expected_zone;
		common::Box expected_line; // that lies at 2400, 100 and has a size of 100 x 40
	};
	for (const Case& c : {
			 Case{box_at(2300, 90, 200, 60), true, box_at(2300, 90, 180, 60), box_at(2400, 100, 80, 40)},
			 Case{box_at(2300, 90, 200, 60), false, box_at(2300, 90, 180, 60), box_at(2400, 100, 80, 40)},
			 Case{box_at(2300, 90, 150, 60), true, box_at(2300, 90, 150, 60), box_at(2400, 100, 50, 40)},
			 Case{box_at(100, 200, 150, 60), true, box_at(100, 200, 150, 60), box_at(249, 200, 1, 1)},
			 Case{box_at(2500, 90, 200, 60), true, box_at(2479, 90, 1, 60), box_at(2479, 100, 1, 40)}, // beside the page
			 Case{{}, false, {}, box_at(2400, 100, 100, 40)}, // as a table creator leaves the text outside its tables
		 }) {
		SCOPED_TRACE(testing::Message() << c.zone);
		PageOfLines page({{u"text", box_at(2400, 100, 100, 40)}});
		page.set_zone_coordinates(0, c.zone);
		page.zones[0].polygonal_boundary = c.has_shape ? ocr::make_zone_shape(c.zone) : nullptr;
		ocr::ComplianceEnforcer step;
		run_step(step, page);
		EXPECT_EQ(page.get_zone_coordinates(0), c.expected_zone);
		EXPECT_EQ(page.get_line_coordinates(0), c.expected_line);
		if (c.has_shape) {
			EXPECT_EQ(page.get_zone_shape(0)->bounding_box(), c.expected_zone);
		}
	}
}

TEST(ComplianceEnforcerTest, RowsColumnsAndCellsStayInTheirTable)
{
	PageOfLines page({});
	const common::Box table = box_at(100, 100, 200, 100);
	const std::int32_t cell = page.cells.add({.coordinates = box_at(100, 90, 100, 120)});
	const std::int32_t row = page.rows.add({.first_cell = cell, .coordinates = box_at(90, 100, 220, 50)});
	const std::int32_t column = page.columns.add({.coordinates = box_at(100, 100, 100, 103)});
	add_first_zone(page,
		{.coordinates = table,
			.polygonal_boundary = ocr::make_zone_shape(table),
			.first_row = row,
			.first_col = column,
			.zone_type = ocr::ZoneTypeEnum::ZONE_TABLE});
	ocr::ComplianceEnforcer step;
	run_step(step, page);
	EXPECT_EQ(page.get_row_coordinates(row), box_at(100, 100, 200, 50));
	EXPECT_EQ(page.get_cell_coordinates(cell), box_at(100, 100, 100, 100)); // taller than its row
	EXPECT_EQ(page.get_column_coordinates(column), box_at(100, 100, 100, 100));
}

TEST(ComplianceEnforcerTest, WritesFilesOnlyToDebug)
{
	const TemporaryFolder folder;
	PageOfLines page({{u"text", box_at(0, 0, 80, 20)}});
	ocr::ComplianceEnforcer step;
	step.set_debug_log_directory(folder.path);
	run_step(step, page);
	EXPECT_TRUE(std::filesystem::is_empty(folder.path));
	step.set_print_debug_log(true);
	run_step(*step.clone(), page);
	EXPECT_TRUE(exists(folder.path / "before_compliance.dia"));
	EXPECT_TRUE(exists(folder.path / "after_compliance.dia"));
}

}
