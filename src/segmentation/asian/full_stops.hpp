#pragma once

#include "foundation/util/pool.hpp"
#include "segmentation/segmented_text.hpp"

namespace ocr_asian {

// Close set full stops and commas touch the character before them. Each gets an atom of its own, which is added to the line's.
void part_full_stops(common::Pool<AsianBasicSegmentedAtom>& pool, AtomList& atoms, bool is_vertical);

}
