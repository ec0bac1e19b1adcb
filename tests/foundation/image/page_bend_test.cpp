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

using Point = common::BasicPoint<double>;

// How far a place of the flat page moves across its lines; both coordinates go from -1 to 1.
double bend(const Shape& shape, double along, double across)
{
	return shape.bow * along * along + shape.fan * along * across + shape.tilt * along;
}

Point bend(const Shape& shape, sample::TextFlow flow, Point point, const BasicImage& page)
{
	const double right = 2.0 * point.x / page.get_width() - 1.0;
	const double down = 2.0 * point.y / page.get_height() - 1.0;
	return flow == sample::TextFlow::columns ? Point{point.x + bend(shape, down, right), point.y}
											 : Point{point.x, point.y + bend(shape, right, down)};
}

BasicImage photograph(const BasicImage& page, const Shape& shape, sample::TextFlow flow)
{
	BasicImage photo(page.get_height(), page.get_width(), common::ImageKind::bitonal);
	for (std::int32_t y = 0; y < page.get_height(); ++y) {
		for (std::int32_t x = 0; x < page.get_width(); ++x) {
			const Point place = bend(shape, flow, {static_cast<double>(x), static_cast<double>(y)}, page);
			const auto bent_x = static_cast<std::int32_t>(std::lround(place.x));
			const auto bent_y = static_cast<std::int32_t>(std::lround(place.y));
			const bool is_inside = bent_x >= 0 && bent_x < page.get_width() && bent_y >= 0 && bent_y < page.get_height();
			if (is_inside && page.get_pixel(x, y) != 0)
				photo.set_pixel(bent_x, bent_y, 1);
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
		{.shape = {.bow = 50, .fan = 40}, .flow = sample::TextFlow::columns},
	};
	for (const auto& [shape, flow, is_bent] : cases) {
		SCOPED_TRACE(testing::Message() << shape.bow << ' ' << shape.fan << ' ' << shape.tilt << ' ' << static_cast<int>(flow));
		test_support::TextPage page(1600, 1200);
		page.fill(test_support::sample_text(common::LanguageTag::JAPANESE), {.pixels_per_em = 40, .flow = flow}, 100);
		const BasicImage photo = photograph(page.make_bitonal(), shape, flow);
		const std::optional<common::PageBend> found = common::find_bend(photo);
		ASSERT_EQ(found.has_value(), is_bent);
		if (!found)
			continue;
		for (const double x : {200.0, 500.0, 1100.0, 1400.0}) {
			for (const double y : {200.0, 400.0, 800.0, 1000.0}) {
				const Point place = bend(shape, flow, {x, y}, photo);
				const Point straight = found->find_straight_place(place);
				const Point same_place = found->find_place(straight);
				EXPECT_NEAR(same_place.x, place.x, 0.1);
				EXPECT_NEAR(same_place.y, place.y, 0.1);
				// The page is as flat as it was, but what stands in the middle of a line stays there.
				const bool has_columns = flow == sample::TextFlow::columns;
				const Point middle = bend(shape, flow, has_columns ? Point{x, 600} : Point{800, y}, photo);
				EXPECT_NEAR(has_columns ? straight.x : straight.y, has_columns ? middle.x : middle.y, 16) << x << ' ' << y;
			}
		}
	}
}

TEST(Straighten, MovesWhatStandsOnTheBentPage)
{
	const common::PageBend bend(400, 600, false, {0.0, 0.1, 0.0, 0.0, 0.0, 0.0, 0.0, 0.0});
	for (const common::ImageKind kind : {common::ImageKind::bitonal, common::ImageKind::grey, common::ImageKind::colour}) {
		BasicImage photo(400, 600, kind);
		for (std::int32_t x = 0; x < 600; ++x)
			photo.set_pixel(x, static_cast<std::int32_t>(std::lround(bend.find_place({static_cast<double>(x), 200}).y)), 1);
		const BasicImage straight = common::straighten(photo, bend);
		std::int32_t nb_in_line = 0;
		for (std::int32_t x = 0; x < 600; ++x)
			nb_in_line +=
				static_cast<std::int32_t>(std::max({straight.get_pixel(x, 199), straight.get_pixel(x, 200), straight.get_pixel(x, 201)}));
		EXPECT_EQ(nb_in_line, 600);
		EXPECT_GT(std::abs(bend.find_place({20, 200}).y - 200), 10);
	}
}

}
