#include "foundation/geometry/polygon_sweeps.hpp"

#include <gtest/gtest.h>

#include <array>
#include <random>

namespace common {

void PrintTo(const Side& side, std::ostream* out)
{
	*out << '{' << side.xMin << ", " << side.xMax << ", " << side.y << ", " << side.side_type << '}';
}

}

namespace {

using common::Coverage;
using common::Side;
using Sides = std::vector<Side>;

Sides box(std::int32_t left, std::int32_t right, std::int32_t top, std::int32_t bottom)
{
	return {{left, right, top, 0}, {left, right, bottom, 1}};
}

TEST(PolygonSweepsTest, CombinesCoverages)
{
	EXPECT_EQ(common::coverage_union({{0, 10}}, {{5, 15}, {20, 30}}), (Coverage{{0, 15}, {20, 30}}));
	EXPECT_EQ(common::coverage_union({{0, 5}}, {{10, 20}}), (Coverage{{0, 5}, {10, 20}}));
	EXPECT_EQ(common::coverage_union({{0, 5}}, {{5, 8}}), (Coverage{{0, 8}}));
	EXPECT_EQ(common::coverage_difference({{0, 10}}, {{3, 5}}), (Coverage{{0, 3}, {5, 10}}));
	EXPECT_EQ(common::coverage_difference({{0, 10}, {12, 20}}, {{5, 15}}), (Coverage{{0, 5}, {15, 20}}));
}

TEST(PolygonSweepsTest, TellsHowCoverageChangesAtARow)
{
	const struct
	{
		Coverage before;
		Coverage after;
		Sides sides;
	} cases[] = {
		{{{0, 10}}, {{0, 4}, {6, 10}}, {{4, 6, 7, 1}}},
		{{{0, 10}}, {{5, 20}}, {{0, 5, 7, 1}, {10, 20, 7, 0}}},
		{{}, {{1, 2}, {5, 6}}, {{1, 2, 7, 0}, {5, 6, 7, 0}}},
		{{{1, 2}}, {{1, 2}}, {}},
	};
	for (const auto& [before, after, expected] : cases) {
		Sides sides;
		common::emit_sides(7, before, after, sides);
		EXPECT_EQ(sides, expected);
	}
}

TEST(PolygonSweepsTest, LeavesASideOutThatHasNoColumns)
{
	Coverage coverage;
	const Sides sides{{4, 4, 3, 0}, {9, 2, 3, 0}, {0, 10, 3, 0}, {5, 5, 3, 1}, {1, 2, 3, 2}, {0, 1, 4, 1}};
	EXPECT_EQ(common::apply_row(coverage, sides).size(), 1u);
	EXPECT_EQ(coverage, (Coverage{{0, 10}}));
	EXPECT_EQ(common::difference_with(box(0, 10, 0, 5), {{3, 3, 0, 0}, {3, 3, 5, 1}}), box(0, 10, 0, 5));
}

TEST(PolygonSweepsTest, CombinesShapes)
{
	EXPECT_EQ(common::union_with(box(0, 5, 0, 9), box(5, 8, 0, 9)), box(0, 8, 0, 9)) << "side by side";
	EXPECT_EQ(common::union_with(box(0, 5, 0, 4), box(0, 5, 4, 9)), box(0, 5, 0, 9)) << "one above the other";
	EXPECT_EQ(common::union_with({}, box(0, 5, 0, 4)), box(0, 5, 0, 4));
	EXPECT_EQ(common::difference_with({}, box(0, 5, 0, 4)), Sides());
	EXPECT_EQ(common::difference_with(box(0, 5, 0, 4), {}), box(0, 5, 0, 4));
}

constexpr std::int32_t raster_size = 24;
using Raster = std::array<std::array<bool, raster_size>, raster_size>;

Raster draw(std::span<const Side> sides)
{
	Raster raster{};
	Coverage coverage;
	for (std::int32_t y = 0; y < raster_size; ++y) {
		if (!sides.empty() && sides.front().y == y)
			sides = common::apply_row(coverage, sides);
		for (const auto& [first, last] : coverage)
			std::fill(raster[y].begin() + first, raster[y].begin() + last, true);
	}
	EXPECT_TRUE(sides.empty() && coverage.empty());
	return raster;
}

Raster combine(const Raster& a, const Raster& b, bool (*keep)(bool in_a, bool in_b))
{
	Raster combined{};
	for (std::int32_t y = 0; y < raster_size; ++y)
		std::transform(a[y].begin(), a[y].end(), b[y].begin(), combined[y].begin(), keep);
	return combined;
}

TEST(PolygonSweepsTest, CombinesRandomShapesLikeRasters)
{
	std::mt19937 random(7);
	const auto random_box = [&] {
		const auto left = static_cast<std::int32_t>(random() % 15);
		const auto top = static_cast<std::int32_t>(random() % 15);
		return box(left, left + 1 + static_cast<std::int32_t>(random() % 8), top, top + 1 + static_cast<std::int32_t>(random() % 8));
	};
	const auto unite = [](bool in_a, bool in_b) { return in_a || in_b; };
	const auto subtract = [](bool in_a, bool in_b) { return in_a && !in_b; };
	for (int round = 0; round < 500; ++round) {
		Sides shape;
		Raster raster{};
		for (int step = 0; step < 8; ++step) {
			const Sides other = common::union_with(random_box(), random_box());
			const bool adds = random() % 3 != 0;
			shape = adds ? common::union_with(shape, other) : common::difference_with(shape, other);
			raster = combine(raster, draw(other), adds ? +unite : +subtract);
			ASSERT_EQ(draw(shape), raster);
		}
	}
}

}
