#include "page/page_bars.hpp"

#include "tests/page/page_of_lines.hpp"

#include <gtest/gtest.h>

namespace {

using namespace test_support;
using common::StraightLine;
using namespace ocr;

TEST(PageBarsTest, FindsWhereBarsMeet)
{
	using Point = common::BasicPoint<std::int32_t>;
	struct Case
	{
		StraightLine a;
		StraightLine b;
		std::optional<Point> point;
	};
	for (const Case& c : {
			 Case{rule({0, 50}, {100, 50}, 1), rule({40, 0}, {40, 100}, 1), Point{40, 50}},
			 Case{rule({0, 50}, {100, 50}, 1), rule({100, 0}, {100, 100}, 1), Point{100, 50}},
			 Case{rule({0, 50}, {100, 50}, 1), rule({101, 0}, {101, 100}, 3), std::nullopt}, // it ends a pixel too soon
			 Case{rule({0, 50}, {100, 50}, 1), rule({40, 60}, {40, 100}, 1), std::nullopt},
			 Case{rule({0, 50}, {100, 50}, 9), rule({0, 52}, {100, 52}, 9), std::nullopt}, // parallel
			 Case{rule({0, 100}, {40000, 140}, 5), rule({30000, 0}, {30000, 400}, 5), Point{30000, 130}},
		 }) {
		EXPECT_EQ(find_intersection(c.a, c.b), c.point) << c.b.start_point.x;
		EXPECT_EQ(find_intersection(c.b, c.a), c.point) << c.b.start_point.x;
	}
}

TEST(PageBarsTest, SkewIsTakenBack)
{
	// A grid of 1000 pixels, turned clockwise by a hundredth of a radian around the page's corner
	const std::vector<StraightLine> rules = {rule({-5, 500}, {995, 510}), rule({1000, 10}, {990, 1010})};
	EXPECT_NEAR(average_skew(rules), 0.01, 1e-5);
	const PixelBox level = get_extent(deskew(rules[0], 0.01));
	EXPECT_LE(level.height(), 5);
	const PixelBox upright = get_extent(deskew(rules[1], 0.01));
	EXPECT_LE(upright.width(), 5);
	EXPECT_EQ(average_skew({}), 0.0);

	const common::Box box = deskew(box_at(1000, 500, 70, 30), -0.01); // from the grid to the page
	EXPECT_NEAR(box.left, 994.950, 0.001);
	EXPECT_NEAR(box.top, 509.975, 0.001);
	EXPECT_NEAR(box.width(), 70, 1e-9);
	EXPECT_NEAR(box.height(), 30, 1e-9);
}

}
