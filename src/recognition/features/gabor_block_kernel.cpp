#include "recognition/features/gabor_block_kernel.hpp"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstring>

namespace ocr {

namespace {

const GaborBlockSums block_sums = make_gabor_block_sums(); // by the compiler

// The pixels of a glyph's row that lie in the window, its first column in the lowest bit.
std::uint64_t cut_to_window(std::uint64_t row, std::int32_t min_x)
{
	constexpr std::uint64_t window = (std::uint64_t{1} << gabor_window_side) - 1;
	return (min_x < 0 ? row << -min_x : row >> min_x) & window;
}

// A run of white pixels weighs the sum up to its end less the sum up to its start. No row's weight leaves 16 bits.
void add_row(const GaborRowSums& sums, std::uint64_t white, GaborResponses<std::int32_t>& responses)
{
	GaborResponses<std::int16_t> row{};
	std::uint64_t changes = white ^ white << 1;
	while (changes != 0) {
		const GaborResponses<std::int16_t>& start = sums[static_cast<std::size_t>(std::countr_zero(changes))];
		changes &= changes - 1;
		const GaborResponses<std::int16_t>& end = sums[static_cast<std::size_t>(std::countr_zero(changes))];
		changes &= changes - 1;
		for (std::size_t i = 0; i < row.size(); ++i)
			row[i] = static_cast<std::int16_t>(row[i] + end[i] - start[i]);
	}
	for (std::size_t i = 0; i < row.size(); ++i)
		responses[i] += row[i];
}

}

WhitePixels find_white_pixels(const common::Image64_64& thresholded_glyph)
{
	WhitePixels white{};
	const std::uint8_t* pixels = thresholded_glyph.get_data();
	for (std::uint64_t& row : white)
		for (int x = 0; x < common::Image64_64::side; x += 8, pixels += 8) {
			std::uint64_t bytes = 0;
			std::memcpy(&bytes, pixels, sizeof bytes);
			constexpr std::uint64_t lowest_bits = 0x0101010101010101;
			constexpr std::uint64_t gather = 0x0102040810204080; // moves the lowest bit of byte i to bit 56 + i
			row |= ((bytes & lowest_bits) * gather >> 56) << x;
		}
	return white;
}

void gabor_block_responses(const WhitePixels& glyph, GaborResponses<std::int32_t>& responses, std::int32_t min_x, std::int32_t min_y)
{
	const std::int32_t first_y = std::max(min_y, 0);
	const std::int32_t end_y = std::min(min_y + gabor_window_side, common::Image64_64::side);
	const GaborRowSums* sums = block_sums.data() + (first_y - min_y);
	for (std::int32_t y = first_y; y < end_y; ++y)
		add_row(*sums++, cut_to_window(glyph[static_cast<std::size_t>(y)], min_x), responses);
}

}
