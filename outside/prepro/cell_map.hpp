#pragma once

#include "pix_owner.hpp"

#include <new>

// Maps of a page have a pixel for each of its cells.
constexpr std::int32_t cell_size = 4;      // pixels
constexpr std::int32_t widest_stroke = 13; // cells, which suits pages of 150 to 600 dpi

// What Leptonica has made. It answers null without memory.
inline PixOwner own(Pix* map)
{
	if (map == nullptr)
		throw std::bad_alloc();
	return PixOwner(map);
}
