#pragma once

#include "cell_map.hpp"

// The grey level of dark ground that has light text, from 1 on; 0 elsewhere. Null when the page has no such ground.
// `light` marks the cells that are as light as paper, `paper` is the page without its dark strokes.
PixOwner find_dark_ground(const PixOwner& cells, const PixOwner& light, const PixOwner& paper, std::int32_t contrast);
