#pragma once

#include "grey_rows.hpp"

// The rows of a noisy page without most of the noise; those of others as they are
class SmoothRows
{
public:
	SmoothRows(GreyRows& grey_rows, std::int32_t noise);

	std::int32_t get_height() const { return page.get_height(); }
	std::int32_t get_padded_width() const { return page.get_padded_width(); }
	const std::uint8_t* get(std::int32_t y); // the last rows that were asked for, or any below them

private:
	std::uint8_t* get_place(std::int32_t y) { return pixels.data() + std::ptrdiff_t{y % GreyRows::nb_kept} * page.get_padded_width(); }
	void smooth(std::int32_t y);

	GreyRows& page;
	std::int32_t strength;
	std::int32_t nb_smoothed = 0;
	HookedVector<std::uint8_t> pixels;
	HookedVector<std::uint16_t> column_sums; // with a margin on both sides
};
