#include "segmentation/regions/stamps.hpp"

#include "segmentation/text_extents.hpp"

#include <algorithm>
#include <iterator>

namespace ocr_asian {

StampedLine part_at_stamps(
	const AsianBasicSegmentedText& text, const AtomList& line, double character_size, common::TextDirection direction)
{
	constexpr double min_size = 2.2; // in characters
	const auto get_box = [&](std::int32_t atom) { return text.atoms[atom].box; };
	const auto is_stamp = [&](std::int32_t atom) {
		return std::min(get_box(atom).width(), get_box(atom).height()) >= min_size * character_size;
	};
	StampedLine parts;
	std::ranges::copy_if(line, std::back_inserter(parts.stamps), is_stamp);
	if (parts.stamps.empty())
		return parts;
	const auto get_height = [&](std::int32_t stamp) { return extent_across(get_box(stamp), direction).length(); };
	parts.height_of_stamps = get_height(*std::ranges::min_element(parts.stamps, {}, get_height));
	for (const std::int32_t atom : line) {
		if (is_stamp(atom))
			continue;
		const bool is_covered =
			std::ranges::any_of(parts.stamps, [&](std::int32_t stamp) { return is_inside(get_box(atom), get_box(stamp)); });
		(is_covered ? parts.covered : parts.others).push_back(atom);
	}
	return parts;
}

void add_covered_text(AtomList& line, const common::Box& line_box, const AsianBasicSegmentedText& text, const AtomList& covered,
	common::TextDirection direction)
{
	constexpr double min_share = 0.8;
	const common::Extent band = extent_across(line_box, direction);
	std::ranges::copy_if(covered, std::back_inserter(line), [&](std::int32_t atom) {
		const common::Extent extent = extent_across(text.atoms[atom].box, direction);
		return common_length(extent, band) >= min_share * extent.length();
	});
}

}
