#include "foundation/image/sharp_enlargement.hpp"

#include <algorithm>
#include <cstddef>
#include <functional>
#include <numeric>
#include <vector>

namespace common {

namespace {

// Each pixel becomes four, which lean towards its neighbours.
BasicImage double_size(const BasicImage& grey)
{
	const std::int32_t width = grey.get_width();
	const std::int32_t height = grey.get_height();
	BasicImage large(2 * height, 2 * width, common::ImageKind::grey, 2 * grey.get_resolution_x(), 2 * grey.get_resolution_y());
	std::vector<std::int32_t> mixed(static_cast<std::size_t>(width) + 2); // of two rows, with the outer pixels twice
	for (std::int32_t y = 0; y < 2 * height; ++y) {
		const std::uint8_t* const near = grey.get_row(y / 2);
		const std::uint8_t* const far = grey.get_row(std::clamp(y / 2 + (y % 2 == 0 ? -1 : 1), 0, height - 1));
		for (std::int32_t x = 0; x < width; ++x)
			mixed[static_cast<std::size_t>(x) + 1] = 3 * near[x] + far[x];
		mixed.front() = mixed[1];
		mixed.back() = mixed[static_cast<std::size_t>(width)];
		std::uint8_t* row = large.get_row(y);
		for (std::size_t x = 1; x <= static_cast<std::size_t>(width); ++x) {
			*row++ = static_cast<std::uint8_t>((3 * mixed[x] + mixed[x - 1] + 8) / 16);
			*row++ = static_cast<std::uint8_t>((3 * mixed[x] + mixed[x + 1] + 8) / 16);
		}
	}
	return large;
}

// Takes away what a scanner's lens has mixed into each pixel from those around it. The pixels at the edge stay as they are.
void sharpen(BasicImage& grey)
{
	constexpr std::int32_t radius = 4;
	constexpr std::int32_t strength = 2;
	constexpr std::int32_t diameter = 2 * radius + 1;
	const std::int32_t width = grey.get_width();
	const std::int32_t height = grey.get_height();
	if (std::min(width, height) < diameter)
		return;
	const BasicImage blurred = grey;
	using Sums = std::vector<std::uint16_t>;       // a square of white has 20,655
	Sums columns(static_cast<std::size_t>(width)); // of the rows around the current one
	Sums squares(static_cast<std::size_t>(width)); // that begin in each column
	const auto change_columns = [&](std::int32_t y, auto change) {
		const std::uint8_t* const row = blurred.get_row(y);
		std::transform(columns.begin(), columns.end(), row, columns.begin(),
			[change](std::uint16_t sum, std::uint8_t grey_level) { return static_cast<std::uint16_t>(change(sum, grey_level)); });
	};
	for (std::int32_t y = 0; y < diameter - 1; ++y)
		change_columns(y, std::plus<>());
	for (std::int32_t y = radius; y + radius < height; ++y) {
		change_columns(y + radius, std::plus<>());
		std::int32_t sum = std::accumulate(columns.begin(), columns.begin() + diameter - 1, 0);
		for (std::size_t x = 0; x + diameter <= columns.size(); ++x) {
			sum += columns[x + diameter - 1];
			squares[x] = static_cast<std::uint16_t>(sum);
			sum -= columns[x];
		}
		std::uint8_t* const row = grey.get_row(y) + radius;
		std::transform(row, row + width - diameter + 1, squares.begin(), row, [](std::uint8_t grey_level, std::uint16_t square) {
			const std::int32_t mean = square / (diameter * diameter);
			return static_cast<std::uint8_t>(std::clamp(grey_level + strength * (grey_level - mean), 0, 255));
		});
		change_columns(y - radius, std::minus<>());
	}
}

}

BasicImage enlarge_sharply(const BasicImage& grey)
{
	BasicImage large = double_size(grey);
	sharpen(large);
	return large;
}

}
