#pragma once

#include <zlib.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

// The files of our own libraries end with the CRC-32 of what stands before it, lowest byte first.
using Checksum = std::array<std::uint8_t, 4>;

inline Checksum compute_checksum(std::span<const std::byte> content)
{
	const uLong crc = crc32_z(0, reinterpret_cast<const Bytef*>(content.data()), content.size());
	Checksum checksum{};
	for (std::size_t i = 0; i < checksum.size(); ++i)
		checksum[i] = static_cast<std::uint8_t>(crc >> 8 * i);
	return checksum;
}

// How many bytes stand before the checksum; none when the file is damaged.
inline std::optional<std::size_t> find_content_size(std::span<const std::byte> file)
{
	if (file.size() < std::tuple_size_v<Checksum>)
		return std::nullopt;
	const std::size_t size = file.size() - std::tuple_size_v<Checksum>;
	const Checksum checksum = compute_checksum(file.first(size));
	const bool is_whole = std::ranges::equal(std::as_bytes(std::span(checksum)), file.subspan(size));
	return is_whole ? std::optional(size) : std::nullopt;
}
