#include "picture_reading.hpp"

#include <cstdint>
#include <cstring>
#include <limits>

namespace {

struct FreeBytes
{
	void operator()(l_uint8* bytes) const { lept_free(bytes); }
};

bool is_grey_png(const l_uint8* file, std::size_t size)
{
	constexpr std::size_t colour_type_offset = 25;
	return size > colour_type_offset && file[colour_type_offset] == 0;
}

// Takes out what makes one grey level of a PNG file transparent. Answers the size that is left.
std::size_t remove_transparency(l_uint8* file, std::size_t size)
{
	constexpr std::size_t frame_size = 12; // of a chunk: its length, its type and its checksum
	std::size_t place = 8;                 // behind the signature
	while (place + frame_size <= size) {
		const l_uint8* chunk = file + place;
		const std::size_t chunk_size =
			frame_size + (std::size_t{chunk[0]} << 24 | std::size_t{chunk[1]} << 16 | std::size_t{chunk[2]} << 8 | chunk[3]);
		if (chunk_size > size - place)
			break;
		if (std::memcmp(chunk + 4, "tRNS", 4) != 0) {
			place += chunk_size;
			continue;
		}
		size -= chunk_size;
		std::memmove(file + place, file + place + chunk_size, size - place);
	}
	return size;
}

}

// Files are told apart by their first bytes, so a wrong extension does no harm.
PixOwner read_picture(const char* path)
{
	l_int32 format = IFF_UNKNOWN;
	l_int32 width = 0;
	l_int32 height = 0;
	// Whoever reads a page makes it grey, so it may have no more pixels than an image has bytes. A small file may announce many more.
	const bool has_header = pixReadHeader(path, &format, &width, &height, nullptr, nullptr, nullptr) == 0;
	if (has_header && std::int64_t{width} * height > std::numeric_limits<std::int32_t>::max())
		return nullptr;
	if (has_header && format == IFF_PNG) {
		// Leptonica takes a grey picture with a transparent grey level for an empty page.
		std::size_t size = 0;
		const std::unique_ptr<l_uint8, FreeBytes> file(l_binaryRead(path, &size));
		if (file && is_grey_png(file.get(), size))
			return PixOwner(pixReadMemPng(file.get(), remove_transparency(file.get(), size)));
	}
	return PixOwner(pixRead(path));
}
