#pragma once

#include "foundation/util/pool.hpp"
#include "segmentation/segmented_text.hpp"

#include <cstdint>
#include <span>

namespace ocr_asian {

// What the image of a line, or of a column, was drawn from.
struct LineAtoms
{
	const common::Pool<AsianBasicSegmentedAtom>& pool;
	std::span<const std::int32_t> ids;
	common::BasicPoint<double> origin; // where the image's first pixel lies
	bool is_vertical = false;
};

// A copy of the image in which the parts of each character touch: what lies in one another, and what stands above one another
// (in a column: side by side). The sides of a column that hold next to nothing are erased, in the image too.
common::BasicImage join_character_parts(common::BasicImage& image, const LineAtoms& atoms);

}
