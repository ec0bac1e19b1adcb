#pragma once

#include "page/order/zone_orderer.hpp"

#include <filesystem>
#include <span>

namespace common {
class BasicImage;
}

namespace ocr {

// Draws the zones with their numbers from 0, and what parts them in black.
void write_zone_order_image(const std::filesystem::path& path, const common::BasicImage& page, std::span<const ZoneRecord> zones,
	std::span<const PixelBox> separators);

}
