#include "page/zones.hpp"

#include "foundation/geometry/polygon.hpp"
#include "tests/page/page_of_lines.hpp"

#include <gtest/gtest.h>

namespace {

using namespace test_support;

TEST(ZonesTest, EveryBoxHasAShape)
{
	struct Case
	{
		common::Box box;
		common::Box shape;
	};
	for (const Case& c : {
			 Case{box_at(10, 20, 30, 40), box_at(10, 20, 30, 40)},
			 Case{box_at(10.2, 20.9, 0.5, 0), box_at(10, 20, 1, 1)},
			 Case{{}, box_at(0, 0, 1, 1)},
			 Case{box_at(10, 20, -5, 3), box_at(10, 20, 1, 3)},
		 })
		EXPECT_EQ(ocr::make_zone_shape(c.box)->bounding_box(), c.shape) << c.box;
}

TEST(ZonesTest, NewZonesComeFirst)
{
	PageOfLines page({{u"text", box_at(0, 0, 80, 20)}});
	const std::int32_t picture = add_first_zone(page, {.next_zone = 7, .zone_type = ocr::ZoneTypeEnum::ZONE_GRAPHIC});
	const std::int32_t empty = add_first_zone(page, {});
	EXPECT_EQ(page.get_first_zone(0), empty);
	EXPECT_EQ(page.get_next_zone(empty), picture);
	EXPECT_EQ(page.get_next_zone(picture), 0);
	EXPECT_EQ(collect_text_zones(page), (std::vector<std::int32_t>{empty, 0}));
	EXPECT_EQ(page.find_broken_link(), "");
}

}
