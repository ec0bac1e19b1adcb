#pragma once

#include "grey_rows.hpp"
#include "pix_owner.hpp"

struct BinarizationLevels
{
	std::int32_t threshold = 128; // of ink on white paper
	std::int32_t contrast = 40;   // between paper and the faintest ink
};

// The lightest level that is still ink, for each cell of the page.
constexpr std::int32_t cell_size = 4;
PixOwner make_threshold_map(GreyRows& page, const BinarizationLevels& levels); // null without memory
