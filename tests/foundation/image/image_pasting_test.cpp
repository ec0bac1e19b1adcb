#include "foundation/image/basic_image.hpp"
#include "foundation/image/boxed_image.hpp"
#include "foundation/image/image_drawing.hpp"
#include "tests/support/pictures.hpp"

#include <gtest/gtest.h>

namespace {

using namespace test_support;
using common::BasicImage;
using common::BoxedImage;
using common::ImageKind;

// The pixel rule of the two pastes, one pixel after the other.
BasicImage paste_slowly(BasicImage destination, const common::Image& source, int dx, int dy, bool adds_black)
{
	for (int y = 0; y < source.get_height(); ++y)
		for (int x = 0; x < source.get_width(); ++x)
			if (x + dx >= 0 && x + dx < destination.get_width() && y + dy >= 0 && y + dy < destination.get_height()) {
				const std::uint32_t old = destination.get_pixel(x + dx, y + dy);
				const std::uint32_t pasted = source.get_pixel(x, y);
				destination.set_pixel(x + dx, y + dy, adds_black ? old | pasted : old & pasted);
			}
	return destination;
}

TEST(ImagePastingTest, BitonalPastesFollowThePixelRule)
{
	const BasicImage page = make_random_bitonal(12, 300, 1);
	const BasicImage background = make_random_bitonal(9, 150, 2);
	for (const int left : {0, 3, 40, 64}) {
		for (const int width : {1, 7, 50, 64, 140, 200}) {
			const BoxedImage source(page, {static_cast<double>(left + width), 11, static_cast<double>(left), 1});
			for (const int dx : {-300, -65, -3, 0, 5, 8, 99, 149, 150, 1000}) {
				for (const int dy : {-2, 0, 4, 9}) {
					const common::BasicPoint<double> offset{static_cast<double>(dx), static_cast<double>(dy)};
					BasicImage either = background;
					common::paste_bitonal_or(either, source, offset);
					expect_same_pixels(either, paste_slowly(background, source, dx, dy, true));
					BasicImage both = background;
					common::paste_bitonal_and(both, source, offset);
					expect_same_pixels(both, paste_slowly(background, source, dx, dy, false));
				}
			}
		}
	}
}

TEST(ImagePastingTest, PastesImagesAndMasksOfAnyKind)
{
	const BasicImage mask = make_bitonal({"#.", ".#"});
	BasicImage colour(3, 3, ImageKind::colour);
	common::paint_mask_at(colour, mask, {1, -1}, 0x123456);
	EXPECT_EQ(colour.get_pixel(2, 0), 0x123456u);
	EXPECT_EQ(colour.get_pixel(1, 0), 0u);

	BasicImage pasted(3, 3, ImageKind::colour);
	common::paste_image_at(pasted, colour, {-2, 1});
	EXPECT_EQ(pasted.get_pixel(0, 1), 0x123456u);

	BasicImage black = make_bitonal({"###", "###"});
	common::paste_image_at(black, mask, {1, 0});
	expect_same_pixels(black, make_bitonal({"##.", "#.#"}));
}

}
