#include "foundation/geometry/polygon.hpp"
#include "foundation/image/image_files.hpp"
#include "tests/support/error_of.hpp"
#include "tests/support/files.hpp"
#include "tests/support/pictures.hpp"

#include <gtest/gtest.h>

#include <functional>

namespace {

using namespace test_support;
using common::Box;
using common::Polygon;
using common::PolygonFromZorvSides;
using Sides = std::vector<common::Side>;

// Of a class that provides nothing.
class BarePolygon : public Polygon
{};

PolygonFromZorvSides make_polygon(Sides sides)
{
	PolygonFromZorvSides polygon;
	polygon.sides = std::move(sides);
	return polygon;
}

TEST(PolygonTest, IsMadeFromABox)
{
	const Box box{.right = 30, .bottom = 20, .left = 10, .top = 5};
	const PolygonFromZorvSides polygon(box);
	EXPECT_EQ(polygon.sides, (Sides{{10, 30, 5, 0}, {10, 30, 20, 1}}));
	EXPECT_EQ(polygon.bounding_box(), box);
	EXPECT_EQ(polygon.compute_area(), 336);
	EXPECT_EQ(polygon.get_ordered_sides(), polygon.sides);
	EXPECT_TRUE(polygon.check_consistency("/nowhere", 1));

	EXPECT_EQ(PolygonFromZorvSides(Box{3.9, 9, 3.1, 2}).sides, (Sides{{3, 4, 2, 0}, {3, 4, 9, 1}})) << "never without a column";
}

TEST(PolygonTest, IsEmptyAtFirst)
{
	const PolygonFromZorvSides polygon;
	EXPECT_EQ(polygon.bounding_box(), Box());
	EXPECT_EQ(polygon.compute_area(), 0);
	EXPECT_EQ(polygon.get_ordered_sides(), Sides());
	EXPECT_TRUE(polygon.check_consistency("/nowhere", 1));
}

TEST(PolygonTest, MergesSubtractsAndCompares)
{
	const PolygonFromZorvSides left(Box{20, 10, 0, 0});
	const PolygonFromZorvSides right(Box{30, 10, 10, 0});
	const PolygonFromZorvSides far(Box{60, 10, 50, 0});
	const PolygonFromZorvSides both(Box{30, 10, 0, 0});

	const std::shared_ptr<Polygon> merged = left.merged(right);
	EXPECT_EQ(merged->bounding_box(), (Box{30, 10, 0, 0}));
	EXPECT_EQ(merged->compare(both), 0);
	merged->subtract(right);
	EXPECT_EQ(merged->bounding_box(), (Box{10, 10, 0, 0}));
	merged->merge(Box{30, 10, 10, 0});
	EXPECT_EQ(merged->compare(Box{30, 10, 0, 0}), 0);
	EXPECT_EQ(left.compare(right), 2 * 11 * 11);
	EXPECT_TRUE(left.intersects(right));
	EXPECT_FALSE(left.intersects(far));

	PolygonFromZorvSides same_places = make_polygon({{0, 20, 0, 5}, {0, 20, 10, 1}});
	same_places.merge(left);
	EXPECT_EQ(same_places.sides.front().side_type, 5) << "a list with the same places stays as it was";
}

TEST(PolygonTest, RefusesWhatItCannotDo)
{
	const BarePolygon bare;
	BarePolygon changed;
	PolygonFromZorvSides polygon(Box{1, 1, 0, 0});
	common::BasicImage image;
	const std::string wrong_class = "failed dynamic_cast; other polygon";
	const struct
	{
		std::function<void()> action;
		std::string error;
	} cases[] = {
		{[&] { bare.clone(); }, "function clone not defined for this Polygon."},
		{[&] { changed.subtract(polygon); }, "function compare not defined for this Polygon."},
		{[&] { bare.difference(polygon); }, "function merge not defined for this Polygon."},
		{[&] { polygon.intersects(Box()); }, "function intersects not defined for this Polygon."},
		{[&] { polygon.merge(bare); }, wrong_class + " to merge with should be of type PolygonFromZorvSides"},
		{[&] { polygon.difference(bare); }, wrong_class + " to remove with should be of type PolygonFromZorvSides"},
		{[&] { polygon.compare(bare, image); }, wrong_class + " to compare with should be of type PolygonFromZorvSides"},
		{[&] { polygon.intersects(bare); }, wrong_class + " should be of type PolygonFromZorvSides"},
		{[&] {
			 polygon.merge(Box{5, 9, 5, 0});
		 },
			"Invalid bounding box in PolygonFromZorvSides parameter constructor"},
	};
	for (const auto& [action, error] : cases)
		EXPECT_EQ(error_of(action), error);
}

TEST(PolygonTest, DrawsWhatLiesInsideTheImage)
{
	const struct
	{
		Box box;
		Picture outline;
		Picture filled;
	} cases[] = {
		{{4, 3, 1, 1}, {"......", ".####.", ".#..#.", ".####."}, {"......", ".####.", ".####.", ".####."}},
		{{9, 9, 3, 1}, {"......", "...###", "...#.#", "...#.#"}, {"......", "...###", "...###", "...###"}},
		{{2, 2, -4, -3}, {"#.#...", "#.#...", "###...", "......"}, {"###...", "###...", "###...", "......"}},
		{{-2, 9, -4, 0}, Picture(4, "......"), Picture(4, "......")},
	};
	for (const auto& [box, outline, filled] : cases) {
		common::BasicImage image(4, 6, common::ImageKind::colour);
		PolygonFromZorvSides(box).draw_on_image(image, {.blue = 255});
		EXPECT_EQ(to_picture(image), outline) << box;
		image.reset(4, 6, common::ImageKind::colour);
		PolygonFromZorvSides(box).fill_on_image(image, 0xFF);
		EXPECT_EQ(to_picture(image), filled) << box;
	}
}

TEST(PolygonTest, PaintsDifferences)
{
	common::BasicImage image(3, 20, common::ImageKind::colour);
	const PolygonFromZorvSides polygon(Box{10, 2, 0, 0});
	EXPECT_GT(polygon.compare(PolygonFromZorvSides(Box{15, 2, 5, 0}), image), 0);
	EXPECT_EQ(image.get_pixel(2, 1), 0xFF0000u);
	EXPECT_EQ(image.get_pixel(8, 1), 0u);
	EXPECT_EQ(image.get_pixel(13, 1), 0x0000FFu);
}

TEST(PolygonTest, WritesAPictureOfABadShape)
{
	const TemporaryFolder folder;
	const Sides open_shapes[] = {{{2, 6, 1, 0}, {3, 6, 5, 1}}, {{2, 6, 1, 0}}};
	for (const Sides& sides : open_shapes) {
		const std::filesystem::path file = folder.path / "inconsistent_polygon_-1.png";
		EXPECT_FALSE(make_polygon(sides).check_consistency(folder.path, -1));
		EXPECT_EQ(common::load_image_file(file).get_width(), 4);
		std::filesystem::remove(file);
	}
}

TEST(PolygonTest, OrdersTheSidesOfAnOutline)
{
	const auto unite = [](const std::vector<Box>& boxes) {
		PolygonFromZorvSides polygon;
		for (const Box& box : boxes)
			polygon.merge(box);
		return polygon;
	};
	// A T, its foot on the left, an arch, and two boxes of which only the upper one counts.
	EXPECT_EQ(unite({{30, 10, 0, 0}, {20, 30, 10, 10}}).get_ordered_sides(),
		(Sides{{0, 30, 0, 0}, {20, 30, 10, 1}, {10, 20, 30, 1}, {0, 10, 10, 1}}));
	EXPECT_EQ(unite({{30, 10, 0, 0}, {10, 30, 0, 10}, {30, 20, 20, 10}}).get_ordered_sides(),
		(Sides{{0, 30, 0, 0}, {20, 30, 20, 1}, {10, 20, 10, 1}, {0, 10, 30, 1}}));
	EXPECT_EQ(unite({{10, 10, 0, 0}, {10, 30, 0, 20}}).get_ordered_sides(), (Sides{{0, 10, 0, 0}, {0, 10, 10, 1}}));
	// The left tower begins lower than the right one, so that two chains become one.
	EXPECT_EQ(unite({{10, 30, 0, 10}, {30, 30, 20, 0}, {30, 40, 0, 30}}).get_ordered_sides(),
		(Sides{{20, 30, 0, 0}, {0, 30, 40, 1}, {0, 10, 10, 0}, {10, 20, 30, 0}}));
	EXPECT_EQ(make_polygon({{0, 10, 0, 0}}).get_ordered_sides(), Sides());
}

}
