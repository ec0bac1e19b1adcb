#pragma once

#include "page/order/zone_orderer.hpp"

#include <span>

namespace ocr {

// What parts the zones of a page.
struct OrderingContext
{
	std::span<const PixelBox> horizontal_bars; // from the top
	std::span<const PixelBox> vertical_bars;   // from the left
	std::span<const Gutter> vertical_gutters;
};

// Whether `a` is read before `b`. Not transitive.
bool precedes(const OrderingContext& context, const ZoneRecord& a, const ZoneRecord& b);

}
