/*
 * Spoils or decorates a grey page in place, where 0 is black and 255 white. Whatever is random
 * comes from a generator seeded with the number of the page, so the order in which values are
 * drawn is part of the result: another order gives other pictures. Boxes leave out their right and
 * bottom edges and aren't clipped, so callers must keep them on the page. The table of names at
 * the top links each trouble to its name in both directions.
 */
#include "benchmarks/pages/trouble.hpp"

#include "sample_engine/damaged_print.hpp"
#include "tests/support/text_page.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>
#include <vector>

namespace pages {

namespace {

using common::BasicImage;
using common::BasicPoint;
using common::PixelBox;
using sample::Clouds;

// Each trouble needs a row, as get_name() uses what it finds without a test for the end. The order
// of the rows doesn't matter to it.
constexpr NamedTrouble named_troubles[] = {
	{"none", Trouble::none},
	{"photograph", Trouble::photograph},
	{"diagram", Trouble::diagram},
	{"dark-edge", Trouble::dark_edge},
	{"dashed-frame", Trouble::dashed_frame},
	{"dark-ground", Trouble::dark_ground},
	{"heading", Trouble::heading},
	{"small-print", Trouble::small_print},
	{"footnotes", Trouble::footnotes},
	{"tilt", Trouble::tilt},
	{"photocopy", Trouble::photocopy},
	{"watermark", Trouble::watermark},
};

constexpr std::int32_t line_width = 3;
constexpr int half_ink = 127;

std::uint8_t to_grey(double value)
{
	// Adding 0.5 makes the cast round, as 12.6 becomes 13. The clamp comes before the cast, which
	// is undefined for a value that doesn't fit.
	return static_cast<std::uint8_t>(std::clamp(value + 0.5, 0.0, 255.0));
}

// The darkness at which a printed dot covers the place
double get_screen(std::int32_t x, std::int32_t y)
{
	constexpr double pitch = 7.0; // of the dots, in pixels
	// The two waves run along the diagonals, so the result lies between 0 and 1 and the dots form
	// a slanted grid: 1 at (0, 0) and (7, 7), 0 at (7, 0).
	const double a = (x + y) * std::numbers::pi / pitch;
	const double b = (x - y) * std::numbers::pi / pitch;
	return 0.5 + 0.25 * (std::cos(a) + std::cos(b));
}

void fill(BasicImage& page, const PixelBox& box)
{
	for (std::int32_t y = box.top; y < box.bottom; ++y)
		std::fill(page.get_row(y) + box.left, page.get_row(y) + box.right, std::uint8_t{0});
}

// Makes the page black and white. What a pixel is too light or too dark goes to its neighbours.
void draw_in_dots(BasicImage& page)
{
	// Floyd-Steinberg dithering. Entry x + 1 belongs to pixel x; the spare entry at each end takes
	// what would go beyond the edge, so the loop needs no special cases.
	std::vector<int> row_error(static_cast<std::size_t>(page.get_width()) + 2);
	for (std::int32_t y = 0; y < page.get_height(); ++y) {
		std::uint8_t* const row = page.get_row(y);
		std::vector<int> next_error(row_error.size());
		int error = 0; // of the pixel before
		for (std::size_t x = 0; x + 2 < row_error.size(); ++x) {
			// Errors are kept in sixteenths and divided only here. A grey of 100 turns black and
			// leaves an error of 100; the next 100 becomes 100 + 700 / 16 = 143, turns white and
			// leaves -112.
			const int wanted = row[x] + (7 * error + row_error[x + 1]) / 16;
			row[x] = wanted > half_ink ? 255 : 0;
			error = wanted - row[x];
			// Of the error, 3 parts go below to the left, 5 straight below and 1 below to the
			// right; the 7 for the pixel to the right are added above.
			next_error[x] += 3 * error;
			next_error[x + 1] += 5 * error;
			next_error[x + 2] += error;
		}
		row_error = std::move(next_error);
	}
}

}

std::span<const NamedTrouble> all_troubles()
{
	return named_troubles;
}

std::string_view get_name(Trouble trouble)
{
	return std::find_if(std::begin(named_troubles), std::end(named_troubles), [&](const NamedTrouble& named) {
		return named.trouble == trouble;
	})->name;
}

void draw_photograph(BasicImage& page, const PixelBox& box, unsigned number)
{
	std::mt19937 random(number);
	// Broad shapes and fine details share one generator, so they can't change places without
	// changing the picture.
	const Clouds shapes(box.width(), box.height(), 150, random);
	const Clouds details(box.width(), box.height(), 11, random);
	const bool has_dots = number % 2 == 1;
	for (std::int32_t y = 0; y < box.height(); ++y) {
		std::uint8_t* const row = page.get_row(box.top + y) + box.left;
		for (std::int32_t x = 0; x < box.width(); ++x) {
			// With both clouds at 0.5 this is 0.1 + 0.3 + 0.125 = 0.525, a grey of 134. In dots
			// the pixel is black where the screen is above that.
			const double light = 0.1 + 0.6 * shapes.at(x, y) + 0.25 * details.at(x, y);
			row[x] = has_dots ? (light < get_screen(x, y) ? 0 : 255) : to_grey(255 * light);
		}
	}
}

void draw_rectangle(BasicImage& page, const PixelBox& box, std::int32_t dash)
{
	// Without dashes a step is the longer side, so each loop runs once and draws whole sides. With
	// dashes of 10 a side of 45 gets 0 to 10, 20 to 30 and 40 to 45. The lines lie inside the box.
	const std::int32_t step = dash > 0 ? 2 * dash : std::max(box.width(), box.height());
	const std::int32_t length = dash > 0 ? dash : step;
	for (std::int32_t x = box.left; x < box.right; x += step) {
		const std::int32_t end = std::min(x + length, box.right);
		fill(page, {end, box.top + line_width, x, box.top});
		fill(page, {end, box.bottom, x, box.bottom - line_width});
	}
	for (std::int32_t y = box.top; y < box.bottom; y += step) {
		const std::int32_t end = std::min(y + length, box.bottom);
		fill(page, {box.left + line_width, end, box.left, y});
		fill(page, {box.right, end, box.right - line_width, y});
	}
}

void invert(BasicImage& page, const PixelBox& box)
{
	for (std::int32_t y = box.top; y < box.bottom; ++y) {
		std::uint8_t* const row = page.get_row(y);
		std::transform(
			row + box.left, row + box.right, row + box.left, [](std::uint8_t grey) { return static_cast<std::uint8_t>(255 - grey); });
	}
}

void draw_arrow(BasicImage& page, BasicPoint<std::int32_t> start, BasicPoint<std::int32_t> end)
{
	constexpr std::int32_t head = 16; // pixels
	// The start must be to the left of the end or above it, as it is the upper left corner of the
	// shaft. Arrows therefore point right or down.
	fill(page, {end.x + line_width, end.y + line_width, start.x, start.y});
	// The head grows backwards from the tip, from 3 pixels across at the tip to 17 at the last
	// step.
	for (std::int32_t i = 0; i < head; ++i) {
		if (start.x == end.x)
			fill(page, {end.x + i / 2 + line_width, end.y - i + 1, end.x - i / 2, end.y - i});
		else
			fill(page, {end.x - i + 1, end.y + i / 2 + line_width, end.x - i, end.y - i / 2});
	}
}

void darken_edges(BasicImage& page, unsigned number)
{
	constexpr double least_width = 30; // of what is black, in pixels
	constexpr double more_width = 70;
	constexpr double shadow_width = 100; // of the way from black to white beside it; it reaches the text
	constexpr double blackest = 25;
	std::mt19937 random(number);
	const Clouds at_side(page.get_height(), 1, 170, random);
	const Clouds at_top(page.get_width(), 1, 170, random);
	const auto get_grey = [&](double distance, double width) {
		// Black up to the edge's own width, then lighter in proportion. With a width of 0.5 that
		// is 65 pixels; at a distance of 115 the light is 25 + 255 * 50 / 100 = 152.5.
		return blackest + 255 * std::max(distance - least_width - more_width * width, 0.0) / shadow_width;
	};
	for (std::int32_t y = 0; y < page.get_height(); ++y) {
		std::uint8_t* const row = page.get_row(y);
		for (std::int32_t x = 0; x < page.get_width(); ++x) {
			const std::int32_t from_side = number % 2 == 0 ? x : page.get_width() - 1 - x;
			// Even pages are dark at the left, odd ones at the right, and all at the top. The
			// darker edge wins in the corner, and 255 leaves the rest of the page as it was.
			const double light = std::min({get_grey(from_side, at_side.at(y, 0)), get_grey(y, at_top.at(x, 0)), 255.0});
			row[x] = to_grey(row[x] * light / 255);
		}
	}
}

void photocopy(BasicImage& page, unsigned number)
{
	constexpr int nb_free_specks = 150;
	constexpr int nb_touching_specks = 100;
	constexpr int smallest = 2; // pixels
	constexpr int largest = 30;
	// Comes before the specks, so that these keep their size.
	page = sample::spread_ink(page);
	std::mt19937 random(number);
	std::uniform_int_distribution<int> any_size(smallest, largest);
	std::uniform_int_distribution<std::int32_t> any_x(0, page.get_width() - 1);
	std::uniform_int_distribution<std::int32_t> any_y(0, page.get_height() - 1);
	for (int i = 0; i < nb_free_specks + nb_touching_specks;) {
		const BasicPoint<std::int32_t> point{any_x(random), any_y(random)};
		// The later specks must begin on something dark. A light place is drawn again without
		// counting, so the number of tries varies.
		if (i >= nb_free_specks && page.get_row(point.y)[point.x] > half_ink)
			continue;
		sample::add_speck(page, point, any_size(random), random);
		++i;
	}
}

void add_watermark(BasicImage& page, unsigned number)
{
	constexpr test_support::TextStyle style{.pixels_per_em = 130, .line_pitch = 4.0};
	std::mt19937 random(number);
	const double degrees = std::uniform_real_distribution<double>(-35.0, -15.0)(random);
	const int darkness = std::uniform_int_distribution<int>(25, 50)(random); // in percent
	test_support::TextPage layer(page.get_width(), page.get_height());
	layer.fill(u"複写禁止　　", style);
	BasicImage marks = test_support::scan(layer.get_image(), degrees);
	const auto change_pixels = [&](const auto& change) {
		for (std::int32_t y = 0; y < page.get_height(); ++y)
			std::transform(page.get_row(y), page.get_row(y) + page.get_width(), marks.get_row(y), marks.get_row(y), change);
	};
	// Lightens the marks alone: at a darkness of 40 black becomes 255 - 102 = 153, and white stays
	// white.
	change_pixels([&](std::uint8_t, std::uint8_t mark) { return to_grey(255 - (255 - mark) * darkness / 100.0); });
	// Done before the marks meet the page, whose text would otherwise break up into dots too.
	draw_in_dots(marks);
	// The darker of the two wins, so dots never lighten the text. The result is built in the marks
	// and then replaces the page.
	change_pixels([](std::uint8_t pixel, std::uint8_t dot) { return std::min(pixel, dot); });
	page = marks;
}

}
