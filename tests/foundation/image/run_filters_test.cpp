#include "foundation/image/run_row_operations.hpp"
#include "tests/support/pictures.hpp"

#include <gtest/gtest.h>

#include <functional>

namespace {

using namespace test_support;
using common::ImageAsRuns;
using common::RunRow;

TEST(RunFiltersTest, ChangesRows)
{
	const struct
	{
		const char* name;
		std::function<void(RunRow&)> change;
		RunRow before;
		RunRow after;
	} cases[] = {
		{"dilate joins", [](RunRow& row) { common::dilate_row(row, 10, 1); }, {{0, 2}, {4, 5}}, {{0, 6}}},
		{"dilate stays inside", [](RunRow& row) { common::dilate_row(row, 10, 1); }, {{8, 9}}, {{7, 9}}},
		{"dilate joins what touches", [](RunRow& row) { common::dilate_row(row, 10, 1); }, {{0, 2}, {4, 5}, {8, 9}}, {{0, 9}}},
		{"erode", [](RunRow& row) { common::erode_row(row, 1); }, {{0, 5}, {8, 9}, {11, 13}}, {{1, 4}, {12, 12}}},
		{"close gaps", [](RunRow& row) { common::close_row_gaps(row, 2); }, {{0, 1}, {4, 6}, {10, 11}}, {{0, 6}, {10, 11}}},
		{"remove short", [](RunRow& row) { common::remove_short_runs_in_row(row, 2); }, {{0, 1}, {4, 6}}, {{4, 6}}},
		{"remove long", [](RunRow& row) { common::remove_long_runs_in_row(row, 2); }, {{0, 1}, {4, 6}}, {{0, 1}}},
		{"complement", [](RunRow& row) { row = common::complement_row(row, 6); }, {{2, 3}}, {{0, 1}, {4, 5}}},
		{"complement of white", [](RunRow& row) { row = common::complement_row(row, 6); }, {}, {{0, 5}}},
		{"complement of black", [](RunRow& row) { row = common::complement_row(row, 6); }, {{0, 5}}, {}},
	};
	for (const auto& [name, change, before, after] : cases) {
		RunRow row = before;
		change(row);
		EXPECT_EQ(row, after) << name;
	}
}

TEST(RunFiltersTest, HalvesRowsWithoutJoiningWhatTouches)
{
	RunRow halved;
	common::halve_row(halved, {{0, 1}, {3, 5}, {7, 7}});
	EXPECT_EQ(halved, (RunRow{{0, 0}, {1, 2}, {3, 3}}));
	common::halve_row(halved, {{7, 9}});
	EXPECT_EQ(halved.back(), (common::Run{3, 4}));
}

// A pixel stays, or appears, when the rows `radius` above and below it allow it.
Picture eroded(const Picture& picture, std::int32_t radius)
{
	const auto height = static_cast<std::int32_t>(picture.size());
	Picture result(height, std::string(picture.front().size(), '.'));
	for (std::int32_t y = radius; y < height - radius; ++y) {
		for (std::size_t x = 0; x < picture.front().size(); ++x) {
			const bool stays = picture[y - radius][x] == '#' && picture[y][x] == '#' && picture[y + radius][x] == '#';
			result[y][x] = stays ? '#' : '.';
		}
	}
	return result;
}

Picture dilated(const Picture& picture, std::int32_t radius)
{
	const auto height = static_cast<std::int32_t>(picture.size());
	Picture result = picture;
	for (std::int32_t y = 0; y < height; ++y) {
		for (std::int32_t near = std::max(y - radius, 0); near < std::min(y + radius + 1, height); ++near) {
			for (std::size_t x = 0; x < picture.front().size(); ++x) {
				if (picture[near][x] == '#')
					result[y][x] = '#';
			}
		}
	}
	return result;
}

TEST(RunFiltersTest, DilatesAndErodesColumns)
{
	std::mt19937 random(4);
	for (const std::int32_t height : {1, 2, 5, 12}) {
		const Picture sparse = random_picture(random, 30, height, 0.15);
		const Picture dense = random_picture(random, 30, height, 0.85);
		for (const std::int32_t radius : {0, 1, 2, 7}) {
			ImageAsRuns image = from_picture(sparse);
			image.dilate_vertical(radius);
			EXPECT_EQ(to_picture(image), dilated(sparse, radius)) << height << ' ' << radius;
			image = from_picture(dense);
			image.erode_vertical(radius);
			EXPECT_EQ(to_picture(image), eroded(dense, radius)) << height << ' ' << radius;
		}
	}
}

TEST(RunFiltersTest, FiltersStrokes)
{
	const ImageAsRuns image = from_picture({
		"###....#",
		"###...#.",
		"###.....",
		"###.#...",
		"....#..#",
		"....#...",
	});
	ImageAsRuns without_bar = image;
	without_bar.remove_long_vertical_runs(3);
	EXPECT_EQ(to_picture(without_bar), (Picture{".......#", "......#.", "........", "....#...", "....#..#", "....#..."}));
	EXPECT_EQ(
		to_picture(image.long_vertical_strokes(3)), (Picture{"........", ".#......", ".#......", "........", "........", "........"}));
	EXPECT_EQ(to_picture(image.complement().complement()), to_picture(image));
}

TEST(RunFiltersTest, ClosesOnlyGapsThatAreClosedInBothDirections)
{
	EXPECT_EQ(to_picture(from_picture({"###.#", "#...#", "#.#.#", "#####"}).close_gaps_both_directions(1)),
		(Picture{"###.#", "#...#", "###.#", "#####"}));
}

TEST(RunFiltersTest, JoinsTextIntoLines)
{
	// 100 columns of text with gaps of 2, and a speck.
	std::string text;
	for (int i = 0; i < 20; ++i)
		text += "###..";
	const std::string white(100, '.');
	std::string speck = white;
	speck[50] = '#';
	const ImageAsRuns page = from_picture({white, white, white, text, white, white, white, white, speck, white, white});

	const RunRow line{{0, 97}};
	const std::vector<RunRow> expected{{}, line, line, line, line, line, {}, {}, {}, {}, {}};
	EXPECT_EQ(page.filter_runs_copy(60, 40, 0, 2).rows, std::vector<RunRow>(11)) << "all runs are short";
	EXPECT_EQ(page.filter_runs_copy(60, 2, 0, 1).rows, std::vector<RunRow>(11)) << "the gaps stay open";
	ImageAsRuns filtered = page;
	filtered.filter_runs(60, 40, 0, 2);
	EXPECT_EQ(filtered.rows, expected);
	EXPECT_EQ(page.transposed().filter_runs_copy_vertical(60, 40, 0, 2).rows, std::vector<RunRow>(100));

	// With a middle step the line grows by one row more on each side.
	const std::vector<RunRow> thicker{line, line, line, line, line, line, line, {}, {}, {}, {}};
	EXPECT_EQ(page.filter_runs_copy(60, 2, 0, 2).rows, thicker);
	EXPECT_EQ(page.transposed().filter_runs_copy_vertical(60, 2, 0, 2).transposed().rows, thicker);
	filtered = page;
	filtered.filter_runs(60, 2, 0, 2);
	EXPECT_EQ(filtered.rows, thicker);
}

TEST(RunFiltersTest, ScalesByTwo)
{
	const ImageAsRuns image = from_picture({".##..", "....#", "#...."});
	EXPECT_EQ(to_picture(image.downscale_by_two()), (Picture{"###", "#.."}));
	EXPECT_EQ(
		to_picture(image.upscale_by_two()), (Picture{"..####....", "..####....", "........##", "........##", "##........", "##........"}));
}

TEST(RunFiltersTest, FitsCentreLines)
{
	ImageAsRuns steps(20, 30);
	steps.append_rectangle(10, 13, 0, 10);
	steps.append_rectangle(20, 23, 10, 20);
	ImageAsRuns one_column(5, 9);
	one_column.append_rectangle(4, 7, 3, 4);

	const struct
	{
		ImageAsRuns image;
		common::BasicPoint<std::int32_t> start;
		common::BasicPoint<std::int32_t> end;
	} cases[] = {{steps, {0, 8}, {20, 23}}, {one_column, {0, 5}, {5, 5}}, {ImageAsRuns(5, 9), {0, 0}, {5, 0}}};
	for (const auto& [image, start, end] : cases) {
		const common::CentreLine line = image.fit_horizontal_centre_line();
		EXPECT_EQ(line.start, start);
		EXPECT_EQ(line.end, end);
		const common::CentreLine turned = image.transposed().fit_vertical_centre_line();
		EXPECT_EQ(turned.start, (common::BasicPoint<std::int32_t>{start.y, start.x}));
		EXPECT_EQ(turned.end, (common::BasicPoint<std::int32_t>{end.y, end.x}));
	}
}

}
