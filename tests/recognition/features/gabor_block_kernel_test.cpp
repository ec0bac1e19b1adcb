#include "recognition/features/gabor_block_kernel.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

namespace ocr {
namespace {

using Responses = GaborResponses<std::int32_t>;

const GaborBlockSums& sums()
{
	static const GaborBlockSums made = make_gabor_block_sums();
	return made;
}

common::Image64_64 make_glyph(std::uint8_t value)
{
	common::Image64_64 glyph;
	std::fill_n(glyph.get_data(), 64 * 64, value);
	return glyph;
}

Responses respond(const common::Image64_64& glyph, std::int32_t min_x, std::int32_t min_y)
{
	Responses responses{};
	gabor_block_responses(find_white_pixels(glyph), responses, min_x, min_y);
	return responses;
}

TEST(GaborBlockSums, HaveTheValuesThatDictionariesRestOn)
{
	using Row = GaborResponses<std::int16_t>;
	EXPECT_EQ(sums()[10][33],
		(Row{-515, 3690, 189, 2162, 375, 437, 238, 0, 375, -437, 189, -2162, -3580, -1037, -232, 43, 0, 106, 50, 0, 0, -106, -232, -43}));
	EXPECT_EQ(sums()[10][26],
		(Row{-465, 3317, -161, 2251, 560, 717, 543, -107, 627, -659, 551, -2192, -3219, -933, -515, 199, 95, -105, -121, 105, -56, 127,
			-551, 0}));
	EXPECT_EQ(sums()[25][33],
		(Row{-2166, -1383, -900, -1170, 101, -344, 119, 0, 101, 344, -900, 1170, 1062, 2339, 0, 116, 0, 0, 0, 0, 0, 0, 0, -116}));

	const std::vector<int> centre_row = {0, 33, 77, 132, 198, 282, 383, 499, 630};
	for (std::size_t column = 0; column < centre_row.size(); ++column)
		EXPECT_EQ(sums()[16][column][0], centre_row[column]);
}

TEST(GaborBlockSums, LeaveOutWhatIsSmall)
{
	const auto count = [](std::size_t first_column, std::size_t end_column) {
		std::ptrdiff_t nb_used = 0;
		for (const GaborRowSums& row : sums())
			for (std::size_t column = first_column; column < end_column; ++column)
				nb_used += std::count_if(row[column].begin(), row[column].end(), [](int sum) { return sum != 0; });
		return nb_used;
	};
	EXPECT_EQ(count(0, 33), 21319);
	EXPECT_EQ(count(26, 27) + count(33, 34), 1313);
	// Three that are easily lost
	EXPECT_EQ(sums()[3][26][16], 38);
	EXPECT_EQ(sums()[5][26][21], 38);
	EXPECT_EQ(sums()[29][26][20], 38);
}

TEST(GaborBlockKernel, WeighsTheWhitePixels)
{
	EXPECT_EQ(respond(make_glyph(0), 14, 14), Responses{});
	EXPECT_EQ(respond(make_glyph(255), 14, 2),
		(Responses{5378, 0, 7994, 0, 7994, 0, 5378, 0, 7994, 0, 7994, 0, 684, 0, -126, 0, 74, 0, 346, 0, 74, 0, -130, 0}));

	common::Image64_64 centre = make_glyph(0);
	centre.set_pixel(2 + 16, 26 + 16, 255);
	const Responses responses = respond(centre, 2, 26);
	EXPECT_EQ(responses[0], 248);
	EXPECT_EQ(responses[6], 249); // the sum before it is 1 and left out
}

// Pixel by pixel: a white run takes the sum at its start away and adds the one at its end.
Responses scan(const common::Image64_64& glyph, std::int32_t min_x, std::int32_t min_y)
{
	Responses responses{};
	for (std::int32_t row = 0; row < 33; ++row) {
		bool is_white = false;
		for (std::int32_t column = 0; column < 34; ++column) {
			const std::int32_t x = min_x + column;
			const std::int32_t y = min_y + row;
			const bool now_white = column < 33 && x >= 0 && x < 64 && y >= 0 && y < 64 && glyph.get_pixel(x, y) == 255;
			for (std::size_t i = 0; now_white != is_white && i < responses.size(); ++i)
				responses[i] += (is_white ? 1 : -1) * sums()[static_cast<std::size_t>(row)][static_cast<std::size_t>(column)][i];
			is_white = now_white;
		}
	}
	return responses;
}

TEST(GaborBlockKernel, CutsWindowsAtTheBordersOfTheGlyph)
{
	std::mt19937 random(1);
	common::Image64_64 glyph;
	for (const unsigned ink : {1U, 4U, 7U}) { // of eight pixels
		std::generate_n(glyph.get_data(), 64 * 64, [&] { return static_cast<std::uint8_t>(random() % 8 < ink ? 0 : 255); });
		for (std::int32_t x = -10; x <= 38; x += 12)
			for (std::int32_t y = -10; y <= 38; y += 12)
				EXPECT_EQ(respond(glyph, x, y), scan(glyph, x, y)) << x << ' ' << y;
	}
}

}
}
