#include "foundation/image/boxed_image.hpp"
#include "foundation/image/resampling.hpp"
#include "tests/support/pictures.hpp"

#include <gtest/gtest.h>

namespace {

using namespace test_support;
using common::BasicImage;
using common::ImageKind;

TEST(ResamplingTest, StretchedColumnsAreBlackBetweenBlackOnes)
{
	expect_same_pixels(common::stretch_to_width(make_bitonal({".##.", "...#"}), 8), make_bitonal({"..###...", "......##"}));
	const BasicImage page = make_random_bitonal(5, 150);
	const common::BoxedImage view(page, {141, 4, 37, 1});
	expect_same_pixels(common::stretch_to_width(view, 104), view);
	EXPECT_EQ(common::stretch_to_width(view, 1).get_pixel(0, 2), view.get_pixel(0, 2));
}

TEST(ResamplingTest, GreyLevelsAreInterpolatedWithWhiteAllAround)
{
	BasicImage step(1, 4, ImageKind::grey);
	step.set_pixel(2, 0, 200);
	step.set_pixel(3, 0, 200);
	const BasicImage scaled = common::scale_image(step, 7, 1);
	// Between the samples: (-p0 + 9 p1 + 9 p2 - p3) / 16, with white outside.
	const std::uint8_t expected[] = {0, 0, 0, 100, 200, 209, 200};
	for (int x = 0; x < 7; ++x)
		EXPECT_EQ(scaled.get_pixel(x, 0), expected[x]) << x;
}

TEST(ResamplingTest, BitonalImagesStaySoAndColoursBecomeGrey)
{
	BasicImage page = make_random_bitonal(20, 30);
	const BasicImage same = common::scale_image(page, 30, 20);
	expect_same_pixels(same, page);
	EXPECT_EQ(same.get_resolution_x(), 300);

	BasicImage colour(20, 30, ImageKind::colour, 100, 200);
	for (int y = 0; y < 20; ++y)
		for (int x = 0; x < 30; ++x)
			colour.set_pixel(x, y, 0x0000FF);
	const BasicImage grey = common::scale_image(colour, 45, 1);
	EXPECT_EQ(grey.get_type(), ImageKind::grey);
	EXPECT_EQ(grey.get_resolution_y(), 200);
	EXPECT_EQ(grey.get_pixel(20, 0), 85u);
	EXPECT_EQ(common::scale_image(colour, 1, 1).get_pixel(0, 0), 85u);
}

}
