#include "foundation/image/page_bend.hpp"
#include "tests/support/text_page.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace {

using common::BasicImage;

struct Shape
{
	double bow = 0.0;  // how far lines hang down at the right and left edge, in pixels
	double fan = 0.0;  // by how much the lowest one hangs down more at the right, and the uppermost one less
	double tilt = 0.0; // how far the right edge hangs down
};

// From its place on the flat page.
double bend(const Shape& shape, double x, double y, const BasicImage& page)
{
	const double right = 2.0 * x / page.get_width() - 1.0;
	const double down = 2.0 * y / page.get_height() - 1.0;
	return y + shape.bow * right * right + shape.fan * right * down + shape.tilt * right;
}

BasicImage photograph(const BasicImage& page, const Shape& shape)
{
	BasicImage photo(page.get_height(), page.get_width(), common::ImageKind::bitonal);
	for (std::int32_t y = 0; y < page.get_height(); ++y) {
		for (std::int32_t x = 0; x < page.get_width(); ++x) {
			const auto bent = static_cast<std::int32_t>(std::lround(bend(shape, x, y, page)));
			if (page.get_pixel(x, y) != 0 && bent >= 0 && bent < photo.get_height())
				photo.set_pixel(x, bent, 1);
		}
	}
	return photo;
}

TEST(FindBend, TellsHowLinesRunAndLeavesFlatPagesAlone)
{
	const struct
	{
		Shape shape;
		sample::TextFlow flow = sample::TextFlow::lines;
		bool is_bent = true;
	} cases[] = {
		{.shape = {.bow = 60}},
		{.shape = {.bow = -60}},
		{.shape = {.fan = 50}},
		{.shape = {.bow = 40, .fan = -40, .tilt = 15}},
		{.shape = {}, .is_bent = false},
		{.shape = {.tilt = 15}, .is_bent = false},
		{.shape = {}, .flow = sample::TextFlow::columns, .is_bent = false},
	};
	for (const auto& [shape, flow, is_bent] : cases) {
		SCOPED_TRACE(testing::Message() << shape.bow << ' ' << shape.fan << ' ' << shape.tilt << ' ' << static_cast<int>(flow));
		test_support::TextPage page(1600, 1200);
		page.fill(test_support::sample_text(common::LanguageTag::JAPANESE), {.pixels_per_em = 40, .flow = flow}, 100);
		const BasicImage photo = photograph(page.make_bitonal(), shape);
		const std::optional<common::PageBend> found = common::find_bend(photo);
		ASSERT_EQ(found.has_value(), is_bent);
		if (!found)
			continue;
		for (const double y : {200.0, 600.0, 1000.0}) {
			const double height_in_middle = bend(shape, 800, y, photo);
			for (const double x : {150.0, 500.0, 1100.0, 1450.0}) {
				const double height = found->find_height(x, height_in_middle);
				EXPECT_NEAR(height, bend(shape, x, y, photo), 12) << x << ' ' << y;
				EXPECT_NEAR(found->find_straight_height(x, height), height_in_middle, 0.1);
			}
		}
	}
}

TEST(Straighten, MovesWhatStandsOnTheBentPage)
{
	const common::PageBend bend(400, 600, {0.0, 0.1, 0.0, 0.0, 0.0, 0.0, 0.0, 0.0});
	for (const common::ImageKind kind : {common::ImageKind::bitonal, common::ImageKind::grey, common::ImageKind::colour}) {
		BasicImage photo(400, 600, kind);
		for (std::int32_t x = 0; x < 600; ++x)
			photo.set_pixel(x, static_cast<std::int32_t>(std::lround(bend.find_height(x, 200))), 1);
		const BasicImage straight = common::straighten(photo, bend);
		std::int32_t nb_in_line = 0;
		for (std::int32_t x = 0; x < 600; ++x)
			nb_in_line +=
				static_cast<std::int32_t>(std::max({straight.get_pixel(x, 199), straight.get_pixel(x, 200), straight.get_pixel(x, 201)}));
		EXPECT_EQ(nb_in_line, 600);
		EXPECT_GT(std::abs(bend.find_height(20, 200) - 200), 10);
	}
}

}
