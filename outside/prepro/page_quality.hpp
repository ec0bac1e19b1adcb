#pragma once

#include "threshold_map.hpp"

struct PageQuality
{
	double softness = 0;    // from 0, where strokes are sharp, to 1, where they are so blurred or thin that no full ink is left of many
	std::int32_t noise = 0; // standard deviation of the paper's grey levels
};

PageQuality measure_quality(GreyRows& page, const ThresholdMaps& maps);
