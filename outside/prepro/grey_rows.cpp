#include "grey_rows.hpp"

#include <algorithm>

GreyRows::GreyRows(PreproRowReader reader, void* reader_context, std::int32_t nb_channels, std::int32_t nb_rows, std::int32_t nb_columns) :
	read_row(reader), context(reader_context), height(nb_rows), width(nb_columns), padded_width((nb_columns + block - 1) / block * block),
	pixels(static_cast<std::size_t>(padded_width) * nb_kept), colours(nb_channels == 3 ? 3 * static_cast<std::size_t>(width) : 0)
{}

const std::uint8_t* GreyRows::get(std::int32_t y)
{
	while (nb_pulled <= y)
		pull();
	return get_place(y);
}

void GreyRows::pull()
{
	std::uint8_t* row = get_place(nb_pulled);
	const std::int32_t request = nb_pulled == 0 ? 0 : 1;
	if (colours.empty()) {
		read_row(context, request, row);
	} else {
		read_row(context, request, colours.data());
		const std::uint8_t* colour = colours.data();
		for (std::int32_t x = 0; x < width; ++x, colour += 3)
			row[x] = static_cast<std::uint8_t>((colour[0] + colour[1] + colour[2]) / 3);
	}
	std::fill(row + width, row + padded_width, row[width - 1]);
	++nb_pulled;
}
