#include "grey_filters.hpp"

#include "foundation/util/wide_vectors.hpp"
#include "hooked_memory.hpp"

#include <algorithm>
#include <cstddef>

namespace {

WITH_WIDE_VECTORS void take_lighter(const std::uint8_t* levels, std::size_t count, std::uint8_t* lightest)
{
	for (std::size_t i = 0; i < count; ++i)
		lightest[i] = std::max(lightest[i], levels[i]);
}

PixOwner invert(PixOwner map)
{
	pixInvert(map.get(), map.get());
	return map;
}

PixOwner copy(const PixOwner& map)
{
	return own(pixCopy(nullptr, map.get()));
}

}

PixOwner dilate_grey(const PixOwner& map, l_int32 width, l_int32 height)
{
	PixOwner lightest = copy(map);
	pixEndianByteSwap(lightest.get()); // now the bytes of a row follow one another
	const l_int32 nb_rows = pixGetHeight(map.get());
	const auto nb_columns = static_cast<std::size_t>(pixGetWidth(map.get()));
	const auto get_row = [&](l_int32 y) { return reinterpret_cast<std::uint8_t*>(get_line(lightest, y)); };
	HookedVector<std::uint8_t> rows(nb_columns * static_cast<std::size_t>(nb_rows));
	HookedVector<std::uint8_t> with_margins(nb_columns + static_cast<std::size_t>(width - 1));
	for (l_int32 y = 0; y < nb_rows; ++y) {
		std::copy_n(get_row(y), nb_columns, with_margins.begin() + width / 2);
		for (std::ptrdiff_t x = 0; x < width; ++x)
			take_lighter(with_margins.data() + x, nb_columns, rows.data() + static_cast<std::size_t>(y) * nb_columns);
	}
	for (l_int32 y = 0; y < nb_rows; ++y) {
		const l_int32 last = std::min(y + height / 2, nb_rows - 1);
		for (l_int32 other = std::max(y - height / 2, 0); other <= last; ++other)
			take_lighter(rows.data() + static_cast<std::size_t>(other) * nb_columns, nb_columns, get_row(y));
	}
	pixEndianByteSwap(lightest.get());
	return lightest;
}

PixOwner close_grey(const PixOwner& map, l_int32 width, l_int32 height)
{
	return invert(dilate_grey(invert(dilate_grey(map, width, height)), width, height));
}

PixOwner open_grey(const PixOwner& map, l_int32 width, l_int32 height)
{
	return invert(close_grey(invert(copy(map)), width, height));
}
