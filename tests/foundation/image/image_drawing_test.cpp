#include "foundation/image/image_conversion.hpp"
#include "foundation/image/image_drawing.hpp"
#include "foundation/image/image_measurements.hpp"
#include "tests/support/pictures.hpp"

#include <gtest/gtest.h>

namespace {

using namespace test_support;
using common::BasicImage;
using common::ImageKind;

TEST(ImageDrawingTest, BoxesIncludeTheirRightAndBottom)
{
	BasicImage image(5, 6, ImageKind::bitonal);
	common::draw_box(image, {4.5, 3, 1, 0}, 1);
	expect_same_pixels(image, make_bitonal({".####.", ".#..#.", ".#..#.", ".####.", "......"}));

	image.clear_to_white();
	common::draw_box(image, {9, 2, -3, -1}, 1); // only the lower edge lies inside
	expect_same_pixels(image, make_bitonal({"......", "......", "######", "......", "......"}));

	image.clear_to_white();
	common::draw_box(image, {-2, 3, -4, 1}, 1);
	expect_same_pixels(image, BasicImage(5, 6, ImageKind::bitonal));
}

TEST(ImageDrawingTest, ReplacedValuesAndTheOpenCorner)
{
	BasicImage image(4, 4, ImageKind::grey);
	image.set_pixel(1, 1, 9);
	common::draw_box_and_replace_value(image, {3, 3, 0, 0}, 1, 0, 2);
	const std::uint8_t expected[] = {1, 1, 1, 1, 1, 9, 2, 1, 1, 2, 2, 1, 1, 1, 1, 0};
	EXPECT_TRUE(std::equal(std::begin(expected), std::end(expected), image.get_data()));
}

TEST(ImageDrawingTest, LinesAreDrawnAsFarAsTheImageReaches)
{
	BasicImage image(3, 6, ImageKind::bitonal);
	common::draw_line(image, {0, 0}, {5, 2}, 1);
	expect_same_pixels(image, make_bitonal({"##....", "..##..", "....##"}));
	image.clear_to_white();
	common::draw_line(image, {9, 1}, {-5, 1}, 1);
	common::draw_line(image, {3.9, 2}, {3, 2}, 1);
	expect_same_pixels(image, make_bitonal({"......", "######", "...#.."}));
}

TEST(ImageDrawingTest, TextIsDrawnByTheLibrary)
{
	BasicImage image(120, 200, ImageKind::grey);
	image.clear_to_white();
	common::print_text_on_image(image, "日本", {5, 5}, 20, 0);
	image.binarize(127);
	EXPECT_GT(common::count_black_pixels(image), 100);
}

TEST(ImageConversionTest, TurnsImagesOfAllKindsByAQuarter)
{
	const BasicImage source = make_bitonal({"##.", "..#"});
	expect_same_pixels(common::rotate_90_clockwise(source), make_bitonal({".#", ".#", "#."}));
	expect_same_pixels(common::rotate_90_counterclockwise(source), make_bitonal({".#", "#.", "#."}));

	const BasicImage page = make_random_bitonal(70, 131);
	expect_same_pixels(common::rotate_90_clockwise(common::rotate_90_counterclockwise(page)), page);
	BasicImage coloured = page;
	common::convert_to_grey(coloured);
	common::convert_to_rgb(coloured);
	const BasicImage turned = common::rotate_90_clockwise(coloured);
	EXPECT_EQ(turned.get_pixel(69 - 5, 100), coloured.get_pixel(100, 5));
	expect_same_pixels(common::rotate_90_counterclockwise(turned), coloured);
}

TEST(ImageConversionTest, ColoursBecomeTheirPlainOrWeightedMean)
{
	const struct
	{
		std::uint32_t colour;
		std::uint32_t mean;
		std::uint32_t weighted;
	} cases[] = {{0xFF0000, 85, 76}, {0xFFFFFF, 255, 255}, {0x00FF01, 85, 149}};
	for (const auto& expected : cases) {
		for (const bool weighted : {false, true}) {
			BasicImage image(2, 2, ImageKind::colour, 100, 100);
			image.set_pixel(1, 1, expected.colour);
			common::convert_rgb_to_grey(image, weighted);
			EXPECT_EQ(image.get_pixel(1, 1), weighted ? expected.weighted : expected.mean);
			EXPECT_EQ(image.get_resolution_x(), 300);
		}
	}
}

}
