#include "decision/noise.hpp"

#include "tests/support/text_page.hpp"

#include <gtest/gtest.h>

#include <random>

namespace {

common::BasicImage make_noise(double black_share)
{
	std::mt19937 random(1);
	std::bernoulli_distribution is_black(black_share);
	common::BasicImage image(40, 2000, common::ImageKind::bitonal);
	for (std::int32_t y = 0; y < image.get_height(); ++y)
		for (std::int32_t x = 0; x < image.get_width(); ++x)
			image.set_pixel(x, y, is_black(random) ? 1 : 0);
	return image;
}

TEST(Noise, HasNoStrokes)
{
	for (const double black_share : {0.01, 0.1, 0.3})
		EXPECT_TRUE(ocr::is_noise(make_noise(black_share))) << black_share;
	test_support::TextPage page(600, 200);
	page.write({u"今日は晴れ", u"明日は雨"}, {50, 50}, {.pixels_per_em = 20});
	EXPECT_FALSE(ocr::is_noise(page.make_bitonal()));
}

}
