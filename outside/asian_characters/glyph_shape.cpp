#include "glyph_shape.hpp"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace {

constexpr std::size_t side = 32;        // of the square that a glyph is drawn into, in pixels
constexpr std::size_t longer_side = 28; // of the glyph there
constexpr std::size_t nb_cells = 8;     // along each side
constexpr std::size_t nb_directions = 8;

using Square = std::array<std::array<float, side>, side>; // how black its pixels are, from 0 to 1

// Nearly square glyphs fill the square, and flat ones become thicker, yet stay flat.
std::size_t fit_shorter_side(std::size_t shorter, std::size_t longer)
{
	const double ratio = static_cast<double>(shorter) / static_cast<double>(longer);
	return std::max<std::size_t>(2, std::lround(longer_side * std::sqrt(std::sin(std::numbers::pi / 2 * ratio))));
}

// Calls add(i, share) for each pixel i that a pixel covers a share of, once its row or column is `factor` times as long.
template <class Add>
void for_each_covered(std::size_t pixel, float factor, std::size_t length, Add add)
{
	const float begin = static_cast<float>(pixel) * factor;
	const float end = begin + factor;
	for (auto i = static_cast<std::size_t>(begin); i < length && static_cast<float>(i) < end; ++i)
		add(i, std::min(end, static_cast<float>(i + 1)) - std::max(begin, static_cast<float>(i)));
}

Square draw(const Pix* glyph)
{
	const auto width = static_cast<std::size_t>(pixGetWidth(glyph));
	const auto height = static_cast<std::size_t>(pixGetHeight(glyph));
	const std::size_t new_width = width >= height ? longer_side : fit_shorter_side(width, height);
	const std::size_t new_height = height >= width ? longer_side : fit_shorter_side(height, width);
	const float factor_x = static_cast<float>(new_width) / static_cast<float>(width);
	const float factor_y = static_cast<float>(new_height) / static_cast<float>(height);
	const std::size_t left = (side - new_width) / 2;
	const std::size_t top = (side - new_height) / 2;
	Square square{};
	for (std::size_t y = 0; y < height; ++y) {
		const l_uint32* pixels = get_line(glyph, static_cast<std::int32_t>(y));
		std::array<float, side> row{};
		for (std::size_t x = 0; x < width; ++x)
			if (GET_DATA_BIT(pixels, x) != 0)
				for_each_covered(x, factor_x, new_width, [&](std::size_t i, float share) { row[left + i] += share; });
		for_each_covered(y, factor_y, new_height, [&](std::size_t i, float share) {
			for (std::size_t x = 0; x < side; ++x)
				square[top + i][x] += share * row[x];
		});
	}
	return square;
}

// Of a row or a column of pixels: the two cells whose middles it lies between
struct Place
{
	std::size_t cell = 0; // the first one lies outside of the square
	float share_of_next = 0;
};

constexpr std::array<Place, side> places = [] {
	constexpr std::size_t cell_size = 2 * side / nb_cells; // in halves of pixels, as all here
	std::array<Place, side> all{};
	for (std::size_t i = 0; i < side; ++i) {
		const std::size_t from_first_middle = 2 * i + 1 + cell_size / 2;
		all[i] = {from_first_middle / cell_size, static_cast<float>(from_first_middle % cell_size) / cell_size};
	}
	return all;
}();

// Edges are shared among the cells around them.
class EdgeCounts
{
public:
	void add(std::size_t x, std::size_t y, std::size_t direction, float strength)
	{
		const Place column = places[x];
		const Place row = places[y];
		auto& upper = counts[row.cell];
		auto& lower = counts[row.cell + 1];
		upper[column.cell][direction] += strength * (1 - row.share_of_next) * (1 - column.share_of_next);
		upper[column.cell + 1][direction] += strength * (1 - row.share_of_next) * column.share_of_next;
		lower[column.cell][direction] += strength * row.share_of_next * (1 - column.share_of_next);
		lower[column.cell + 1][direction] += strength * row.share_of_next * column.share_of_next;
	}

	float get(std::size_t x, std::size_t y, std::size_t direction) const { return counts[y + 1][x + 1][direction]; }

private:
	std::array<std::array<std::array<float, nb_directions>, nb_cells + 2>, nb_cells + 2> counts{};
};

// Directions count on from the right, clockwise. Each edge goes to the two that it lies between.
void add_edge(std::size_t x, std::size_t y, float dx, float dy, EdgeCounts& edges)
{
	if (dx == 0 && dy == 0)
		return;
	const float flat = std::abs(dx);
	const float steep = std::abs(dy);
	const std::size_t horizontal = dx > 0 ? 0 : 4;
	const std::size_t vertical = dy > 0 ? 2 : 6;
	const std::size_t diagonal = dx > 0 ? (dy > 0 ? 1 : 7) : (dy > 0 ? 3 : 5);
	edges.add(x, y, flat > steep ? horizontal : vertical, std::abs(flat - steep));
	edges.add(x, y, diagonal, std::numbers::sqrt2_v<float> * std::min(flat, steep));
}

EdgeCounts count_edges(const Square& square)
{
	EdgeCounts edges;
	for (std::size_t y = 1; y + 1 < side; ++y) {
		const auto& above = square[y - 1];
		const auto& row = square[y];
		const auto& below = square[y + 1];
		for (std::size_t x = 1; x + 1 < side; ++x) {
			const float dx = above[x + 1] + 2 * row[x + 1] + below[x + 1] - above[x - 1] - 2 * row[x - 1] - below[x - 1];
			const float dy = below[x - 1] + 2 * below[x] + below[x + 1] - above[x - 1] - 2 * above[x] - above[x + 1];
			add_edge(x, y, dx, dy, edges);
		}
	}
	return edges;
}

}

GlyphShape describe_glyph(const Pix* glyph)
{
	const EdgeCounts edges = count_edges(draw(glyph));
	std::array<float, std::tuple_size_v<GlyphShape>> shares{};
	// Four cells and the two opposite directions stand together: the mean of these eight is a rough value.
	auto next = shares.begin();
	for (std::size_t y = 0; y < nb_cells; y += 2)
		for (std::size_t x = 0; x < nb_cells; x += 2)
			for (std::size_t direction = 0; direction < nb_directions / 2; ++direction)
				for (const std::size_t both : {direction, direction + nb_directions / 2})
					for (const std::size_t cell : {0, 1, 2, 3})
						*next++ = edges.get(x + cell % 2, y + cell / 2, both);

	float sum = 0;
	for (const float share : shares)
		sum += share;
	GlyphShape shape{};
	if (sum > 0)
		std::ranges::transform(shares, shape.begin(),
			[sum](float share) { return static_cast<std::uint8_t>(std::min(1200 * std::sqrt(share / sum), 255.0F)); });
	return shape;
}

std::int32_t get_difference(const GlyphShape& a, const GlyphShape& b)
{
	std::int32_t difference = 0;
	for (std::size_t i = 0; i < a.size(); ++i)
		difference += std::abs(a[i] - b[i]);
	return difference;
}
