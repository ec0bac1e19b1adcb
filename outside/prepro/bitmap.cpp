#include "bitmap.hpp"

#include <algorithm>

PixOwner to_pix(const ConstBitmap& bitmap)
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

void write_back(const PixOwner& pix, const Bitmap& bitmap)
{
	pixEndianByteSwap(pix.get());
	for (std::int32_t y = 0; y < bitmap.height; ++y)
		std::copy_n(reinterpret_cast<const std::uint8_t*>(get_line(pix, y)), bitmap.get_row_size(), bitmap.get_row(y));
	pixEndianByteSwap(pix.get());
}
