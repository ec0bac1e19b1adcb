#pragma once

#include "cell_map.hpp"

// The grey level of dark ground that has light text, from 1 on; 0 elsewhere. Null when the page has no such ground.
// `light` marks the cells that may be paper, `light_text` those that may be text on dark ground, `paper` is the page without its dark strokes.
PixOwner find_dark_ground(
	const PixOwner& cells, const PixOwner& light, const PixOwner& light_text, const PixOwner& paper, std::int32_t contrast);

// Takes out of `ground` what has light text only on the darker ground beside it, as the grey rows below the dark head of a table.
void remove_grey_paper(const PixOwner& ground, const PixOwner& darker_ground, const PixOwner& light_text);
