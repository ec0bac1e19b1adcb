#include "tests/results/page_builder.hpp"

#include <gtest/gtest.h>

using namespace page_builder;

namespace {

std::u16string lines_of_page(const ocr::BasicOCRResult& result)
{
	std::u16string text;
	for (std::int32_t line = result.get_first_line_in_page(0); line >= 0; line = result.get_next_line_in_page(line))
		text += result.get_line_text(line) + u'/';
	return text;
}

TEST(ZoneEditingTest, DeletesZonesWithTheirLines)
{
	for (const std::vector<std::int32_t>& ids : std::vector<std::vector<std::int32_t>>{{0, 1}, {1, 0}, {1, 0, 1}}) {
		ocr::BasicOCRResult result;
		for (const char16_t* text : {u"a", u"b", u"c"})
			add_text_zone(result, {text});
		result.delete_zones(ids, 0);
		result.relink_lines_in_page(result.first_zone);
		EXPECT_EQ(result.first_zone, 2);
		EXPECT_EQ(result.zones.size(), 1);
		EXPECT_EQ(result.lines.size(), 1);
		EXPECT_EQ(result.blobs.size(), 1);
		EXPECT_EQ(lines_of_page(result), u"c/");
		EXPECT_EQ(result.find_broken_link(), "");
	}
}

TEST(ZoneEditingTest, RemovesGraphicZones)
{
	ocr::BasicOCRResult result;
	add_zone(result, {.zone_type = ocr::ZoneTypeEnum::ZONE_GRAPHIC});
	const std::int32_t first = add_text_zone(result, {u"a"});
	add_zone(result, {.zone_type = ocr::ZoneTypeEnum::ZONE_GRAPHIC});
	const std::int32_t second = add_text_zone(result, {u"b"});
	add_zone(result, {.zone_type = ocr::ZoneTypeEnum::ZONE_GRAPHIC});
	result.remove_graphic_zones(0);
	EXPECT_EQ(result.first_zone, first);
	EXPECT_EQ(result.get_next_zone(first), second);
	EXPECT_EQ(result.get_next_zone(second), -1);
	EXPECT_EQ(result.get_nb_zones(), 2);

	ocr::BasicOCRResult pictures;
	add_zone(pictures, {.zone_type = ocr::ZoneTypeEnum::ZONE_GRAPHIC});
	pictures.remove_graphic_zones(0);
	EXPECT_EQ(pictures.first_zone, -1);
}

TEST(ZoneEditingTest, DeletesOnlyBarsOfThePage)
{
	ocr::BasicOCRResult result;
	const std::int32_t third = result.bars.add({});
	const std::int32_t second = result.bars.add({.next_bar = third});
	result.first_bar = result.bars.add({.next_bar = second});
	const std::int32_t unlinked = result.bars.add({});
	result.delete_bars({result.first_bar, second, second, unlinked}, 0);
	EXPECT_EQ(result.first_bar, third);
	EXPECT_EQ(result.bars.size(), 2);
}

TEST(ZoneEditingTest, RelinksThePageInReadingOrder)
{
	ocr::BasicOCRResult result;
	add_text_zone(result, {u"a", u"b"});
	add_zone(result, {.zone_type = ocr::ZoneTypeEnum::ZONE_GRAPHIC});
	const std::int32_t table = add_table_zone(result, {{u"c", {0, 2}, {0, 1}}, {u"d", {0, 1}, {1, 1}}, {u"e", {1, 1}, {1, 1}}}, 2, 2);
	add_text_zone(result, {u"f"});
	// The second row leads to the cell that spans both, too.
	const std::int32_t spanning = result.get_first_cell_in_row(result.get_first_row(table));
	result.rows[result.rows[result.get_first_row(table)].next_row].first_cell = spanning;
	result.cells[result.cells[spanning].next_cell_in_row].next_cell_in_row = 2;
	result.relink_lines_in_page(result.first_zone);
	EXPECT_EQ(lines_of_page(result), u"a/b/c/d/e/f/");
}

}
