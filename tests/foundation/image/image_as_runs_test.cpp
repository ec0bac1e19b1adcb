#include "foundation/image/boxed_image.hpp"
#include "foundation/image/run_row_operations.hpp"
#include "tests/support/pictures.hpp"

#include <gtest/gtest.h>

#include <bitset>

namespace common {

void PrintTo(const Run& run, std::ostream* out)
{
	*out << '{' << run.first << ", " << run.last << '}';
}

}

namespace {

using namespace test_support;
using common::ImageAsRuns;
using common::RunRow;

constexpr std::size_t row_length = 200;
using Pixels = std::bitset<row_length>;

template <class IsBlack>
RunRow find_runs(std::int32_t width, IsBlack is_black)
{
	RunRow runs;
	for (std::int32_t x = 0; x < width; ++x) {
		if (!is_black(x))
			continue;
		if (x > 0 && is_black(x - 1))
			runs.back().last = x;
		else
			runs.push_back({x, x});
	}
	return runs;
}

RunRow find_runs(const Pixels& pixels)
{
	return find_runs(row_length, [&](std::int32_t x) { return pixels[x]; });
}

// Long and short runs.
Pixels random_pixels(std::mt19937& random)
{
	Pixels pixels;
	bool black = false;
	for (std::size_t x = 0; x < row_length; ++x) {
		if (random() % 8 == 0)
			black = !black;
		pixels[x] = black;
	}
	return pixels;
}

TEST(ImageAsRunsTest, DecodesRowsAtAnyOffset)
{
	std::mt19937 random(1);
	for (int round = 0; round < 2000; ++round) {
		const auto offset = static_cast<std::int32_t>(random() % 80);
		const auto width = static_cast<std::int32_t>(random() % 200);
		std::vector<std::uint8_t> bytes((offset + width + 7) / 8); // no byte more, so that the sanitizer sees each read behind it
		for (std::uint8_t& byte : bytes)
			byte = static_cast<std::uint8_t>(random() % 3 == 0 ? random() : random() % 2 * 0xFF);
		const auto is_black = [&](std::int32_t x) { return (bytes[(offset + x) / 8] >> (7 - (offset + x) % 8) & 1) != 0; };
		ASSERT_EQ(common::decode_row(bytes.data(), offset, width), find_runs(width, is_black)) << offset << ' ' << width;
	}
}

TEST(ImageAsRunsTest, KeepsThePixelsOfViewsThroughTranspositions)
{
	std::mt19937 random(2);
	const common::BasicImage image = from_picture(random_picture(random, 150, 70, 0.4)).to_basic_image();
	for (const double left : {0, 5, 40, 64}) {
		const common::BoxedImage view(image, {150, 70, left, 3});
		const ImageAsRuns columns = ImageAsRuns(view).transposed();
		EXPECT_EQ(columns.get_width(), 67);
		EXPECT_EQ(to_picture(columns.transposed()), to_picture(view)) << left;
		EXPECT_EQ(columns.find_black_row_downwards(4, 0, 1) == 0, view.get_pixel(0, 4) == 1);
	}
}

TEST(ImageAsRunsTest, CutsGreyImagesInTheMiddle)
{
	common::BasicImage grey(1, 3, common::ImageKind::grey);
	grey.set_pixel(0, 0, 128);
	grey.set_pixel(1, 0, 129);
	EXPECT_EQ(ImageAsRuns(grey).rows.front(), (RunRow{{0, 0}, {2, 2}}));
}

TEST(ImageAsRunsTest, CombinesRowsLikeBits)
{
	struct Operation
	{
		void (*on_runs)(RunRow& row, const RunRow& other, std::int32_t shift);
		Pixels (*on_bits)(const Pixels& row, const Pixels& other);
	};
	const Operation operations[] = {
		{common::subtract_row, [](const Pixels& row, const Pixels& other) { return row & ~other; }},
		{common::intersect_row, [](const Pixels& row, const Pixels& other) { return row & other; }},
		{common::unite_row, [](const Pixels& row, const Pixels& other) { return row | other; }},
	};
	std::mt19937 random(3);
	for (int round = 0; round < 3000; ++round) {
		const Pixels row = round % 10 == 0 ? Pixels() : random_pixels(random);
		const auto shift = static_cast<std::int32_t>(random() % 21) - 10;
		const Pixels other = round % 10 == 1 ? Pixels() : random_pixels(random) << 10 >> 20 << 10; // stays inside when it is moved
		for (const Operation& operation : operations) {
			RunRow runs = find_runs(row);
			operation.on_runs(runs, find_runs(other), shift);
			ASSERT_EQ(runs, find_runs(operation.on_bits(row, shift < 0 ? other >> -shift : other << shift)));

			RunRow same = find_runs(row);
			operation.on_runs(same, same, 0);
			ASSERT_EQ(same, find_runs(operation.on_bits(row, row)));
		}
	}
}

TEST(ImageAsRunsTest, LaysOtherImagesOnRows)
{
	const ImageAsRuns other = from_picture({"##", ".#"});
	ImageAsRuns image = from_picture({"#####", "#####", "#####", "#####"});
	image.subtract(other, 3, 1);
	EXPECT_EQ(to_picture(image), (Picture{"#####", "###..", "####.", "#####"}));
	image.intersect(other, 1, 2);
	EXPECT_EQ(to_picture(image), (Picture{"#####", "###..", ".##..", "..#.."}));
	image.unite(other, 3, 2);
	EXPECT_EQ(to_picture(image), (Picture{"#####", "###..", ".####", "..#.#"}));
}

TEST(ImageAsRunsTest, CropsToAnyBox)
{
	const ImageAsRuns image = from_picture({"##########", "........##", "..####...."});
	const struct
	{
		common::PixelBox box;
		std::vector<RunRow> rows;
	} cases[] = {
		{{.right = 8, .bottom = 3, .left = 4, .top = 0}, {{{0, 3}}, {}, {{0, 1}}}},
		{{.right = 12, .bottom = 1, .left = -2, .top = -1}, {{}, {{2, 11}}}},
		{{.right = 9, .bottom = 5, .left = 8, .top = 1}, {{{0, 0}}, {}, {}, {}}},
		{{.right = 3, .bottom = 2, .left = 4, .top = 0}, {}},
		{{.right = 4, .bottom = 0, .left = 0, .top = 2}, {}},
	};
	for (const auto& [box, rows] : cases)
		EXPECT_EQ(image.crop(box).rows, rows) << common::to_double(box);
}

TEST(ImageAsRunsTest, DrawsOnlyWhatLiesInsideTheImage)
{
	ImageAsRuns image(10, 1);
	image.rows = {{{-5, -3}, {-2, 0}, {8, 40}, {50, 60}}};
	EXPECT_EQ(to_picture(image), (Picture{"#.......##"}));
}

TEST(ImageAsRunsTest, LooksAlongRowsAndColumns)
{
	const ImageAsRuns image = from_picture({"..###.....", "..........", "....#....#"});
	const struct
	{
		std::int32_t y, x0, x1;
		bool has_black;
		std::int32_t first, end;
	} cases[] = {
		{0, 0, 1, false, -1, -1},
		{0, 0, 2, true, 2, 2},
		{0, 3, 9, true, 3, 5},
		{0, 5, 9, false, 5, 9}, // no run ends there or further
		{1, 4, 7, false, 4, 7},
		{2, 5, 8, false, -1, -1},
		{7, 4, 6, false, 4, 6},
	};
	for (const auto& [y, x0, x1, has_black, first, end] : cases) {
		EXPECT_EQ(image.has_black_in_row_span(y, x0, x1), has_black) << y << ' ' << x0;
		EXPECT_EQ(image.first_black_in_span(y, x0, x1), first) << y << ' ' << x0;
		EXPECT_EQ(image.black_run_end_in_span(y, x0, x1), end) << y << ' ' << x0;
	}
	EXPECT_EQ(image.find_black_row_upwards(4, 0, 3), 2);
	EXPECT_EQ(image.find_black_row_upwards(4, 0, 2), 0);
	EXPECT_EQ(image.find_black_row_upwards(4, 1, 2), 2);
	EXPECT_EQ(image.find_black_row_downwards(4, 1, 3), 2);
	EXPECT_EQ(image.find_black_row_downwards(3, 1, 3), 3);
}

TEST(ImageAsRunsTest, PastesRunsInOrder)
{
	const common::Run right{5, 6};
	const common::Run left{1, 2};
	ImageAsRuns image(10, 5);
	image.paste_component_runs({{&right, 3}, {&left, 3}}, {-2.7, 1.5});
	EXPECT_EQ(image.rows[4], (RunRow{{-1, 0}, {3, 4}}));
	image.shift_x(2);
	EXPECT_EQ(image.rows[4], (RunRow{{1, 2}, {5, 6}}));
	EXPECT_EQ(image.get_width(), 12);
	EXPECT_EQ(image.count_black_pixels(), 4);
}

}
