#pragma once

#include "grey_rows.hpp"
#include "pix_owner.hpp"

struct BinarizationLevels
{
	std::int32_t threshold = 128; // of ink on white paper
	std::int32_t contrast = 40;   // between paper and the faintest ink
};

// For each cell of the page; null without memory
struct ThresholdMaps
{
	PixOwner ink;   // up to this level all is ink
	PixOwner paper; // beyond this one nothing is
};

constexpr std::int32_t cell_size = 4;
ThresholdMaps make_threshold_maps(GreyRows& page, const BinarizationLevels& levels);
