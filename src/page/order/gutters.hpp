#pragma once

#include "page/order/zone_orderer.hpp"

#include <vector>

namespace common {
class BasicImage;
}

namespace ocr {

// The white at the right of a horizontal zone, below any other, up to the next ink. Empty when there is hardly any, or no ink behind it.
Gutter find_gutter(const common::BasicImage& page, const ZoneRecord& zone);

enum class Direction
{
	downwards,
	rightwards
};

// Makes one of those that lead to one another over white.
void join_gutters(const common::BasicImage& page, Direction direction, std::vector<Gutter>& gutters);
void join_bars(const common::BasicImage& page, std::vector<PixelBox>& bars);

}
