#include "grey_page.hpp"

#include <algorithm>

namespace {

void average_colours(const std::uint8_t* colours, std::uint8_t* grey, std::int32_t width)
{
	for (std::int32_t x = 0; x < width; ++x, colours += 3)
		grey[x] = static_cast<std::uint8_t>((colours[0] + colours[1] + colours[2]) / 3);
}

}

GreyPage::GreyPage(PreproRowReader read_row, void* context, std::int32_t channels, std::int32_t page_height, std::int32_t page_width) :
	height(page_height), width(page_width), padded_width((page_width + block - 1) / block * block),
	pixels(static_cast<std::size_t>(height) * static_cast<std::size_t>(padded_width))
{
	HookedVector<std::uint8_t> colours(channels == 3 ? 3 * static_cast<std::size_t>(width) : 0);
	for (std::int32_t y = 0; y < height; ++y) {
		std::uint8_t* row = pixels.data() + std::ptrdiff_t{y} * padded_width;
		read_row(context, y, colours.empty() ? row : colours.data());
		if (!colours.empty())
			average_colours(colours.data(), row, width);
		std::fill(row + width, row + padded_width, row[width - 1]);
	}
}
