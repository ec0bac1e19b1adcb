#pragma once

#include "foundation/util/pool.hpp"
#include "segmentation/segmented_text.hpp"

#include <cstdint>
#include <span>

namespace ocr_asian {

// Around all of the atoms, at least one.
common::Box get_box_of_atoms(const common::Pool<AsianBasicSegmentedAtom>& atoms, std::span<const std::int32_t> ids);

// A bitonal image of what lies in the box.
common::BasicImage draw_atoms(
	const common::Pool<AsianBasicSegmentedAtom>& atoms, std::span<const std::int32_t> ids, const common::Box& box);

}
