#include "pix_copies.hpp"

#include <cstdlib>
#include <cstring>
#include <limits>
#include <utility>

namespace {

using common::ImageKind;

// Leptonica keeps rows in words of 32 bits, with the first pixel in the highest bits.
// Once their bytes are swapped, bitonal and grey rows are as ours, and colours have one byte more.

constexpr std::int32_t usual_resolution = 300; // of a file that tells none

// 1, 8 or 32 bits a pixel remain, without colour map and transparency.
PixOwner simplified(PixOwner pix)
{
	constexpr l_uint32 white = 0xffffff00;
	if (pix && pixGetColormap(pix.get()) != nullptr)
		pix.reset(pixRemoveColormap(pix.get(), REMOVE_CMAP_BASED_ON_SRC));
	if (pix && pixGetSpp(pix.get()) == 4)
		pix.reset(pixAlphaBlendUniform(pix.get(), white));
	if (!pix)
		return nullptr;
	const l_int32 depth = pixGetDepth(pix.get());
	if (depth != 1 && depth != 8 && depth != 32)
		pix.reset(pixConvertTo8(pix.get(), 0));
	return pix;
}

l_int32 depth_of(ImageKind kind)
{
	switch (kind) {
	case ImageKind::bitonal:
		return 1;
	case ImageKind::grey:
		return 8;
	default:
		return 32;
	}
}

ImageKind kind_of(l_int32 depth)
{
	switch (depth) {
	case 1:
		return ImageKind::bitonal;
	case 8:
		return ImageKind::grey;
	default:
		return ImageKind::colour;
	}
}

std::uint8_t* get_row(const PixOwner& pix, std::int32_t y)
{
	return reinterpret_cast<std::uint8_t*>(get_line(pix, y));
}

void copy_colours(const std::uint8_t* from, std::int32_t from_step, std::uint8_t* to, std::int32_t to_step, std::int32_t width)
{
	for (std::int32_t x = 0; x < width; ++x, from += from_step, to += to_step)
		std::memcpy(to, from, 3);
}

void free_pixels(const std::uint8_t* data)
{
	std::free(const_cast<std::uint8_t*>(data));
}

}

ThirdPartyImage to_image(PixOwner source)
{
	const PixOwner pix = simplified(std::move(source));
	if (!pix)
		return {};
	const ImageKind kind = kind_of(pixGetDepth(pix.get()));
	const std::int32_t width = pixGetWidth(pix.get());
	const std::int32_t height = pixGetHeight(pix.get());
	const std::int64_t bytes_per_line = common::compute_bytes_per_line(kind, width);
	const std::int64_t size = height * bytes_per_line;
	if (size > std::numeric_limits<std::int32_t>::max())
		return {};
	auto* data = static_cast<std::uint8_t*>(std::malloc(static_cast<std::size_t>(size)));
	if (data == nullptr)
		return {};

	pixEndianByteSwap(pix.get());
	for (std::int32_t y = 0; y < height; ++y) {
		std::uint8_t* row = data + y * bytes_per_line;
		if (kind == ImageKind::colour)
			copy_colours(get_row(pix, y), 4, row, 3, width);
		else
			std::memcpy(row, get_row(pix, y), static_cast<std::size_t>(bytes_per_line));
	}
	const std::int32_t resolution_x = pixGetXRes(pix.get());
	const std::int32_t resolution_y = pixGetYRes(pix.get());
	return {
		.data = data,
		.size = static_cast<std::int32_t>(size),
		.kind = kind,
		.height = height,
		.width = width,
		.bytes_per_line = static_cast<std::int32_t>(bytes_per_line),
		.resolution_x = resolution_x > 0 ? resolution_x : usual_resolution,
		.resolution_y = resolution_y > 0 ? resolution_y : usual_resolution,
		.free_data = free_pixels,
	};
}

PixOwner to_pix(const ThirdPartyImage& image)
{
	if (image.data == nullptr)
		return nullptr;
	PixOwner pix(pixCreate(image.width, image.height, depth_of(image.kind)));
	if (!pix)
		return nullptr;
	const std::size_t row_size =
		image.kind == ImageKind::bitonal ? (static_cast<std::size_t>(image.width) + 7) / 8 : static_cast<std::size_t>(image.width);
	for (std::int32_t y = 0; y < image.height; ++y) {
		const std::uint8_t* row = image.data + std::ptrdiff_t{y} * image.bytes_per_line;
		if (image.kind == ImageKind::colour)
			copy_colours(row, 3, get_row(pix, y), 4, image.width);
		else
			std::memcpy(get_row(pix, y), row, row_size);
	}
	pixEndianByteSwap(pix.get());
	pixSetResolution(pix.get(), image.resolution_x, image.resolution_y);
	return pix;
}
