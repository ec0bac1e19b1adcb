#include "segmentation/regions/screened_ink.hpp"

#include "tests/support/text_page.hpp"

#include <gtest/gtest.h>

namespace {

TEST(ScreenedInk, IsFoundUnderTheTextAlone)
{
	constexpr std::int32_t size = 1000;
	constexpr common::PixelBox mark{700, 600, 200, 300};
	test_support::TextPage text(size, size);
	text.fill(u"朝早く起きて窓を開けると庭の木に小さな鳥が来ていた", {}, 100);
	common::BasicImage page = text.make_bitonal();
	EXPECT_EQ(ocr_asian::find_screened_ink(page).get_height(), 0);

	const common::ImageAsRuns ink(page);
	for (std::int32_t y = mark.top; y < mark.bottom; ++y) {
		for (std::int32_t x = mark.left; x < mark.right; ++x) {
			if ((x + y) % 2 == 0)
				page.set_pixel(x, y, 1);
		}
	}
	common::ImageAsRuns rest(page);
	rest.subtract(ocr_asian::find_screened_ink(page), 0, 0);
	common::ImageAsRuns lost = ink;
	lost.subtract(rest, 0, 0);
	common::ImageAsRuns left = rest;
	left.subtract(ink, 0, 0);
	EXPECT_LT(lost.count_black_pixels(), ink.count_black_pixels() / 50);
	EXPECT_LT(left.count_black_pixels(), ink.crop(mark).count_black_pixels() / 5); // beside its strokes
}

// As scans have them.
TEST(ScreenedInk, IsFoundWhereSomeDotsRunTogether)
{
	test_support::TextPage text(1000, 1000);
	text.write({u"朝早く", u"鳥が来"}, {100, 50}, {.pixels_per_em = 120});
	common::BasicImage page = text.make_bitonal();
	for (std::int32_t y = 500; y < 900; ++y) {
		for (std::int32_t x = 200; x < 700; ++x) {
			const bool is_blot = x % 16 < 13 && y % 16 < 11;
			page.set_pixel(x, y, is_blot || (x + y) % 2 == 0 ? 1 : 0);
		}
	}
	EXPECT_GT(ocr_asian::find_screened_ink(page).get_height(), 0);
}

TEST(ScreenedInk, IsNotTheThinInkOfSmallPrint)
{
	test_support::TextPage page(1200, 1700);
	const std::u16string_view text = test_support::sample_text(common::LanguageTag::TCHINESE);
	const auto write = [&](std::size_t nb_lines, std::int32_t top, int size) {
		std::vector<std::u16string> lines(nb_lines);
		for (std::size_t i = 0; i < nb_lines; ++i)
			lines[i] = text.substr(i, static_cast<std::size_t>(1100 / size));
		page.write(lines, {50, top}, {.font = "Mingti", .pixels_per_em = size});
	};
	write(12, 50, 33);
	write(32, 700, 17);
	common::BasicImage image = page.get_image();
	image.binarize(190); // thin strokes stay
	EXPECT_EQ(ocr_asian::find_screened_ink(image).get_height(), 0);
}

}
