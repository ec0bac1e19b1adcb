#include "recognition/features/normalised_glyph.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace ocr {
namespace {

common::BasicImage make_bar(std::int32_t width, std::int32_t height)
{
	common::BasicImage glyph(height, width, common::ImageKind::bitonal);
	for (std::int32_t y = 0; y < height; ++y)
		for (std::int32_t x = 0; x < width; ++x)
			glyph.set_pixel(x, y, 1);
	return glyph;
}

struct BlackBox
{
	std::int32_t left = 64;
	std::int32_t right = -1;
	std::int32_t top = 64;
	std::int32_t bottom = -1;
	bool operator==(const BlackBox&) const = default;
};

BlackBox find_black(common::Image64_64 image)
{
	image.threshold(128);
	BlackBox box;
	for (std::int32_t y = 0; y < 64; ++y)
		for (std::int32_t x = 0; x < 64; ++x)
			if (image.get_pixel(x, y) == 0)
				box = {std::min(box.left, x), std::max(box.right, x), std::min(box.top, y), std::max(box.bottom, y)};
	return box;
}

TEST(NormalisedGlyph, KeepsTheRootOfTheElongation)
{
	const NormalisedGlyph glyph = make_gabor_input_image(make_bar(30, 2), nullptr);
	EXPECT_NEAR(glyph.spread_x, 8.905, 0.001);
	EXPECT_NEAR(glyph.spread_y, 2.584, 0.001);
	EXPECT_EQ(find_black(glyph.image), (BlackBox{7, 56, 26, 37}));
}

TEST(NormalisedGlyph, WithoutInkIsWhite)
{
	for (const common::BasicImage& blank :
		{common::BasicImage(0, 0, common::ImageKind::bitonal), common::BasicImage(5, 7, common::ImageKind::bitonal)}) {
		const NormalisedGlyph glyph = make_gabor_input_image(blank, nullptr);
		EXPECT_EQ(glyph.spread_x, 0.0);
		EXPECT_EQ(glyph.spread_y, 0.0);
		const std::uint8_t* pixels = glyph.image.get_data();
		EXPECT_TRUE(std::all_of(pixels, pixels + common::Image64_64::nb_pixels, [](int pixel) { return pixel == 255; }));
	}
}

TEST(NormalisedGlyph, TellsOnEachAxisWhetherItsWindowEndsInTheImage)
{
	common::BasicImage glyph(40, 20, common::ImageKind::bitonal);
	for (std::int32_t i = 5; i < 15; ++i)
		glyph.set_pixel(i, i, 1);
	common::BoxEndsInside ends;
	make_gabor_input_image(make_bar(3, 3), &ends);
	EXPECT_FALSE(ends.x || ends.y);
	make_gabor_input_image(glyph, &ends);
	EXPECT_TRUE(ends.x && ends.y);
	make_gabor_input_image(make_bar(3, 3), &ends);
	EXPECT_TRUE(ends.x && ends.y);
}

// What the image shows in column i and row j, from its definition: the source is white all around.
int sample(const common::BasicImage& grey, const common::Box& box, int i, int j)
{
	const double x = (i + 0.5) * (box.right - box.left - 1.0) + 64.0 * box.left;
	const double y = (j + 0.5) * (box.bottom - box.top - 1.0) + 64.0 * box.top;
	const int column = static_cast<int>(std::floor(x / 64.0));
	const int row = static_cast<int>(std::floor(y / 64.0));
	const int part_x = static_cast<int>(x - 64.0 * column);
	const int part_y = static_cast<int>(y - 64.0 * row);
	const auto pixel = [&](int c, int r) {
		return c < 0 || r < 0 || c >= grey.get_width() || r >= grey.get_height() ? 255 : static_cast<int>(grey.get_pixel(c, r));
	};
	return ((pixel(column, row) * (64 - part_x) + pixel(column + 1, row) * part_x) * (64 - part_y) +
			   (pixel(column, row + 1) * (64 - part_x) + pixel(column + 1, row + 1) * part_x) * part_y) /
		4096;
}

TEST(Image64_64, SamplesABoxThatMayReachPastTheSource)
{
	std::mt19937 random(1);
	common::BasicImage grey(9, 13, common::ImageKind::grey);
	std::generate_n(grey.get_data(), 9 * 13, [&] { return static_cast<std::uint8_t>(random()); });
	// Steps of whole sixty-fourths, so that the rows' accumulated places are exact: larger, smaller, and outside of the source
	for (const common::Box& box : {common::Box{14.5, 10.25, -2.5, -3.75}, common::Box{6.0, 5.0, 3.5, 3.0},
			 common::Box{120.0, 50.0, -100.0, -40.0}, common::Box{40.0, 40.0, 20.0, 20.0}}) {
		const common::Image64_64 image(grey, box);
		for (int y = 0; y < 64; ++y)
			for (int x = 0; x < 64; ++x)
				ASSERT_EQ(static_cast<int>(image.get_pixel(x, y)), sample(grey, box, x, y)) << x << ' ' << y;
	}
}

TEST(Image64_64, KeepsItsSizeAndKind)
{
	common::Image64_64 image;
	common::BasicImage other(64, 64, common::ImageKind::grey);
	image.resize_like(other);
	EXPECT_EQ(test_support::error_of([&] { image.resize(64, 32, common::ImageKind::grey); }), "can not resize Image64_64");
	EXPECT_EQ(test_support::error_of([&] { image.Swap(other); }), "can not swap BasicImage and Image64_64");
	const common::BasicImage colours(2, 2, common::ImageKind::colour);
	EXPECT_EQ(test_support::error_of([&] { common::Image64_64(colours, {}); }), "Image format not managed yet in 64 x 64 images");
}

}
}
