#include "page/order/zone_precedence.hpp"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace ocr {

namespace {

// Compares places along a row, in the direction of reading.
struct RowOrder
{
	bool ends_before(const PixelBox& a, const PixelBox& b) const { return leftwards ? b.right < a.left : a.right < b.left; }
	bool begins_before(const PixelBox& a, const PixelBox& b) const { return leftwards ? b.left < a.left : a.left < b.left; }

	bool leftwards = false;
};

bool contains_rows(const PixelBox& outer, const PixelBox& inner)
{
	return outer.top < inner.top && outer.bottom > inner.bottom;
}

bool has_level_bar_between(std::span<const PixelBox> bars, const PixelBox& upper, const PixelBox& lower)
{
	const auto first = std::ranges::find_if(bars, [&](const PixelBox& bar) { return bar.bottom > upper.bottom; });
	const auto end = std::find_if(first, bars.end(), [&](const PixelBox& bar) { return bar.top > lower.top; });
	return std::any_of(first, end, [&](const PixelBox& bar) { return bar.left < lower.right && bar.right > upper.left; });
}

bool has_upright_bar_between(std::span<const PixelBox> bars, const PixelBox& upper, const PixelBox& lower)
{
	const bool is_upper_left = upper.right < lower.left;
	const std::int32_t left = is_upper_left ? upper.right : lower.right;
	const std::int32_t right = is_upper_left ? lower.left : upper.left;
	const auto first = std::ranges::find_if(bars, [&](const PixelBox& bar) { return bar.right > left; });
	const auto end = std::find_if(first, bars.end(), [&](const PixelBox& bar) { return bar.left > right; });
	return std::any_of(first, end, [&](const PixelBox& bar) { return bar.top <= upper.bottom && bar.bottom >= lower.top; });
}

// On this row, with its left edge from `first` to `last`.
bool has_gap(const Gutter& gutter, std::int32_t row, std::int32_t first, std::int32_t last)
{
	return std::ranges::any_of(
		gutter, [=](const PixelBox& gap) { return gap.top <= row && row <= gap.bottom && first <= gap.left && gap.left <= last; });
}

constexpr std::int32_t least = std::numeric_limits<std::int32_t>::min();
constexpr std::int32_t greatest = std::numeric_limits<std::int32_t>::max();

// The upper zone lies at the right. One gutter leaves it at its left, one has the lower zone at its left, and the first reaches the second.
bool has_gutter_at_left(std::span<const Gutter> gutters, const ZoneRecord& upper, const ZoneRecord& lower)
{
	const ZoneSide& bottom = upper.get_bottom_side();
	const ZoneSide& top = lower.get_top_side();
	std::int32_t end_beside_upper = least;
	std::int32_t start_beside_lower = greatest;
	for (const Gutter& gutter : gutters) {
		if (has_gap(gutter, bottom.y, least, bottom.left))
			end_beside_upper = std::max(end_beside_upper, gutter.back().bottom);
		if (has_gap(gutter, top.y, top.right, greatest))
			start_beside_lower = std::min(start_beside_lower, gutter.front().top);
	}
	return end_beside_upper >= start_beside_lower;
}

// The upper zone lies at the left; one gutter passes both.
bool has_gutter_at_right(std::span<const Gutter> gutters, const ZoneRecord& upper, const ZoneRecord& lower)
{
	const ZoneSide& bottom = upper.get_bottom_side();
	const ZoneSide& top = lower.get_top_side();
	return std::ranges::any_of(gutters,
		[&](const Gutter& gutter) { return has_gap(gutter, bottom.y, bottom.right, greatest) && has_gap(gutter, top.y, least, top.left); });
}

// The upper zone begins where the lower one has ended already, in the direction of reading: it comes first unless they stand in two columns.
bool is_upper_first(const OrderingContext& context, const ZoneRecord& upper, const ZoneRecord& lower)
{
	if (has_level_bar_between(context.horizontal_bars, upper.box, lower.box))
		return true;
	if (has_upright_bar_between(context.vertical_bars, upper.box, lower.box))
		return false;
	if (upper.right_to_left && lower.right_to_left)
		return !has_gutter_at_right(context.vertical_gutters, upper, lower);
	if (upper.horizontal || lower.horizontal)
		return !has_gutter_at_left(context.vertical_gutters, upper, lower);
	return true;
}

}

bool precedes(const OrderingContext& context, const ZoneRecord& a, const ZoneRecord& b)
{
	const RowOrder row{(a.right_to_left && b.right_to_left) || (!a.horizontal && !b.horizontal)};
	const bool is_above = a.box.bottom < b.box.top;
	const bool is_below = b.box.bottom < a.box.top;
	if (is_above && row.ends_before(b.box, a.box))
		return is_upper_first(context, a, b);
	if (is_below && row.ends_before(a.box, b.box))
		return !is_upper_first(context, b, a);
	if (is_above || row.ends_before(a.box, b.box))
		return true;
	if (is_below || row.ends_before(b.box, a.box))
		return false;

	// Their boxes overlap.
	const bool begins_first = row.begins_before(a.box, b.box);
	const bool begins_higher = a.box.top < b.box.top;
	if (begins_first == begins_higher)
		return begins_first;
	const std::int64_t shift = std::abs(std::int64_t{b.box.left} - a.box.left);
	const std::int64_t drop = std::abs(std::int64_t{b.box.top} - a.box.top);
	const bool is_beside = contains_rows(a.box, b.box) || contains_rows(b.box, a.box) || shift > 5 * drop;
	return is_beside ? begins_first : begins_higher;
}

}
