#include "glyph_shape.hpp"

#include "foundation/util/wide_vectors.hpp"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace {

constexpr std::size_t side = 32;        // of the square that a glyph is drawn into, in pixels
constexpr std::size_t longer_side = 28; // of the glyph there
constexpr std::size_t nb_cells = 8;     // along each side
constexpr std::size_t nb_directions = 8;

using Row = std::array<float, side>;
using Square = std::array<Row, side>; // how black its pixels are, from 0 to 1

// Nearly square glyphs fill the square, and flat ones become thicker, yet stay flat.
std::size_t fit_shorter_side(std::size_t shorter, std::size_t longer)
{
	const double ratio = static_cast<double>(shorter) / static_cast<double>(longer);
	return std::max<std::size_t>(2, std::lround(longer_side * std::sqrt(std::sin(std::numbers::pi / 2 * ratio))));
}

// The first pixel from `begin` on that is black, or white; `width` when there is none.
std::size_t find_pixel(const l_uint32* row, std::size_t begin, std::size_t width, bool is_black)
{
	constexpr std::size_t word_size = 32;
	l_uint32 wanted = ~l_uint32{0} >> begin % word_size; // of the first word
	for (std::size_t word = begin / word_size; word * word_size < width; ++word) {
		wanted &= is_black ? row[word] : ~row[word];
		if (wanted != 0)
			return std::min(word * word_size + static_cast<std::size_t>(std::countl_zero(wanted)), width);
		wanted = ~l_uint32{0};
	}
	return width;
}

// Calls add(i, share) for each pixel i that a run of pixels covers a share of, once its row or column is `factor` times as long.
template <class Add>
void for_each_covered(std::size_t first, std::size_t end_of_run, float factor, std::size_t length, Add add)
{
	const float begin = static_cast<float>(first) * factor;
	const float end = static_cast<float>(end_of_run) * factor;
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
		Row row{};
		for (std::size_t x = find_pixel(pixels, 0, width, true); x < width;) {
			const std::size_t end = find_pixel(pixels, x, width, false);
			for_each_covered(x, end, factor_x, new_width, [&](std::size_t i, float share) { row[left + i] += share; });
			x = find_pixel(pixels, end, width, true);
		}
		for_each_covered(y, y + 1, factor_y, new_height, [&](std::size_t i, float share) {
			for (std::size_t x = 0; x < side; ++x)
				square[top + i][x] += share * row[x];
		});
	}
	return square;
}

// Directions count on from the right, clockwise.
using DirectedEdges = std::array<Row, nb_directions>; // of a row of pixels

// What std::max and std::min answer, without branches, which would keep the loop below from being vectorised.
inline float positive_part(float x)
{
	return 0.5F * (x + std::abs(x));
}
inline float lesser(float a, float b)
{
	return a - positive_part(a - b);
}

// Each edge goes to the two directions that it lies between.
inline void find_edges(const Row& above, const Row& row, const Row& below, DirectedEdges& edges)
{
	constexpr float diagonal = std::numbers::sqrt2_v<float>;
	for (std::size_t x = 1; x + 1 < side; ++x) {
		const float dx = above[x + 1] + 2 * row[x + 1] + below[x + 1] - above[x - 1] - 2 * row[x - 1] - below[x - 1];
		const float dy = below[x - 1] + 2 * below[x] + below[x + 1] - above[x - 1] - 2 * above[x] - above[x + 1];
		const float right = positive_part(dx);
		const float left = positive_part(-dx);
		const float down = positive_part(dy);
		const float up = positive_part(-dy);
		edges[0][x] = positive_part(right - down - up);
		edges[1][x] = diagonal * lesser(right, down);
		edges[2][x] = positive_part(down - right - left);
		edges[3][x] = diagonal * lesser(left, down);
		edges[4][x] = positive_part(left - down - up);
		edges[5][x] = diagonal * lesser(left, up);
		edges[6][x] = positive_part(up - right - left);
		edges[7][x] = diagonal * lesser(right, up);
	}
}

// A cell reaches over the halves of its neighbours, where pixels count less the farther they are.
constexpr std::size_t cell_size = side / nb_cells;
constexpr std::array<float, 2 * cell_size> weights = {0.125F, 0.375F, 0.625F, 0.875F, 0.875F, 0.625F, 0.375F, 0.125F};

using EdgeCounts = std::array<std::array<std::array<float, nb_cells>, nb_directions>, nb_cells>; // by row, direction and column

WITH_WIDE_VECTORS void count_edges(const Square& square, EdgeCounts& counts)
{
	constexpr std::size_t reach = cell_size / 2;
	std::array<DirectedEdges, nb_cells> rows{};
	DirectedEdges edges{};
	for (std::size_t y = 1; y + 1 < side; ++y) {
		find_edges(square[y - 1], square[y], square[y + 1], edges);
		for (std::size_t cell = 0; cell < nb_cells; ++cell) {
			const std::size_t place = y + reach - cell * cell_size; // beyond the weights for a cell further down, too
			if (place >= weights.size())
				continue;
			for (std::size_t direction = 0; direction < nb_directions; ++direction)
				for (std::size_t x = 0; x < side; ++x)
					rows[cell][direction][x] += weights[place] * edges[direction][x];
		}
	}
	for (std::size_t row = 0; row < nb_cells; ++row)
		for (std::size_t direction = 0; direction < nb_directions; ++direction) {
			std::array<float, side + 2 * reach> padded{};
			std::ranges::copy(rows[row][direction], padded.begin() + reach);
			for (std::size_t cell = 0; cell < nb_cells; ++cell) {
				float sum = 0;
				for (std::size_t i = 0; i < weights.size(); ++i)
					sum += weights[i] * padded[cell * cell_size + i];
				counts[row][direction][cell] = sum;
			}
		}
}

}

GlyphShape describe_glyph(const Pix* glyph)
{
	EdgeCounts edges;
	count_edges(draw(glyph), edges);
	std::array<float, std::tuple_size_v<GlyphShape>> shares{};
	// Four cells and the two opposite directions stand together: the mean of these eight is a rough value.
	auto next = shares.begin();
	for (std::size_t y = 0; y < nb_cells; y += 2)
		for (std::size_t x = 0; x < nb_cells; x += 2)
			for (std::size_t direction = 0; direction < nb_directions / 2; ++direction)
				for (const std::size_t both : {direction, direction + nb_directions / 2})
					for (const std::size_t cell : {0, 1, 2, 3})
						*next++ = edges[y + cell / 2][both][x + cell % 2];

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
