#include "smooth_rows.hpp"

#include <algorithm>

namespace {

constexpr std::int32_t full_strength = 16;

std::int32_t choose_strength(std::int32_t noise)
{
	constexpr std::int32_t harmless_noise = 5; // grey levels
	constexpr std::int32_t strong_noise = 10;
	return std::clamp((noise - harmless_noise) * full_strength / (strong_noise - harmless_noise), 0, full_strength);
}

}

SmoothRows::SmoothRows(GreyRows& grey_rows, std::int32_t noise) : page(grey_rows), strength(choose_strength(noise))
{
	page.restart();
	if (strength == 0)
		return;
	pixels.resize(static_cast<std::size_t>(page.get_padded_width()) * GreyRows::nb_kept);
	column_sums.resize(static_cast<std::size_t>(page.get_padded_width()) + 2);
}

const std::uint8_t* SmoothRows::get(std::int32_t y)
{
	if (strength == 0)
		return page.get(y);
	for (; nb_smoothed <= y; ++nb_smoothed)
		smooth(nb_smoothed);
	return get_place(y);
}

// Towards the mean of the neighbours, of which the near ones count more.
void SmoothRows::smooth(std::int32_t y)
{
	const std::int32_t width = page.get_padded_width();
	const std::uint8_t* below = page.get(std::min(y + 1, page.get_height() - 1));
	const std::uint8_t* above = page.get(std::max(y - 1, 0));
	const std::uint8_t* row = page.get(y);
	std::uint16_t* sums = column_sums.data() + 1;
	for (std::int32_t x = 0; x < width; ++x)
		sums[x] = static_cast<std::uint16_t>(above[x] + 2 * row[x] + below[x]);
	sums[-1] = sums[0];
	sums[width] = sums[width - 1];
	std::uint8_t* smoothed = get_place(y);
	for (std::int32_t x = 0; x < width; ++x) {
		const int mean = (sums[x - 1] + 2 * sums[x] + sums[x + 1] + 8) / 16;
		smoothed[x] = static_cast<std::uint8_t>(row[x] + (mean - row[x]) * strength / full_strength);
	}
}
