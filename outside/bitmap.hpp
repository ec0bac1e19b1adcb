#pragma once

#include "pix_owner.hpp"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <type_traits>

// Rows of the caller: the first pixel is the highest bit of a byte, a set bit is black.
template <class Byte>
struct BasicBitmap
{
	Byte* data = nullptr;
	std::int32_t height = 0;
	std::int32_t width = 0;
	std::int32_t bytes_per_line = 0;

	operator BasicBitmap<const Byte>() const requires(!std::is_const_v<Byte>) { return {data, height, width, bytes_per_line}; }
	Byte* get_row(std::int32_t y) const { return data + std::ptrdiff_t{y} * bytes_per_line; }
	std::int32_t get_row_size() const { return (width + 7) / 8; } // without padding
	bool is_black(std::int32_t x, std::int32_t y) const           // white outside
	{
		return x >= 0 && x < width && y >= 0 && y < height && (get_row(y)[x / 8] & 0x80 >> x % 8) != 0;
	}
};
using Bitmap = BasicBitmap<std::uint8_t>;
using ConstBitmap = BasicBitmap<const std::uint8_t>;

// Null without pixels or without memory
inline PixOwner to_pix(const ConstBitmap& bitmap)
{
	if (bitmap.height < 1 || bitmap.width < 1)
		return nullptr;
	PixOwner pix(pixCreate(bitmap.width, bitmap.height, 1));
	if (!pix)
		return nullptr;
	for (std::int32_t y = 0; y < bitmap.height; ++y)
		std::copy_n(bitmap.get_row(y), bitmap.get_row_size(), reinterpret_cast<std::uint8_t*>(get_line(pix, y)));
	pixEndianByteSwap(pix.get());
	return pix;
}

// Into a bitmap of the same size
inline void write_back(const PixOwner& pix, const Bitmap& bitmap)
{
	pixEndianByteSwap(pix.get());
	for (std::int32_t y = 0; y < bitmap.height; ++y)
		std::copy_n(reinterpret_cast<const std::uint8_t*>(get_line(pix, y)), bitmap.get_row_size(), bitmap.get_row(y));
	pixEndianByteSwap(pix.get());
}
