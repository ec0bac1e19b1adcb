#pragma once

#include "cell_map.hpp"

// Leptonica has the same for grey maps, at ten times the cost. Both sides of the window are odd; what lies outside the map doesn't count.
PixOwner dilate_grey(const PixOwner& map, l_int32 width, l_int32 height); // light parts grow
PixOwner close_grey(const PixOwner& map, l_int32 width, l_int32 height);  // dark parts that are smaller vanish
PixOwner open_grey(const PixOwner& map, l_int32 width, l_int32 height);   // light ones
