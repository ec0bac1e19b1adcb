#pragma once

#include "foundation/util/pool.hpp"
#include "segmentation/segmented_text.hpp"

namespace ocr {
class MetaData;
}

namespace ocr_asian {

// Adds the connected components of a bitonal image to the pool, apart from specks, long thin rules and pictures.
// Boxes are in the pixels of that image.
AtomList extract_atoms(const common::Image& image, common::Pool<AsianBasicSegmentedAtom>& atoms);

AtomList extract_text_atoms(AsianBasicSegmentedText& text, ocr::MetaData& metadata); // of its image, without dust

// Adds an atom for each connected component of `joined`; it gets the black pixels that `image` has there.
AtomList extract_joined_atoms(
	const common::BasicImage& image, const common::BasicImage& joined, common::Pool<AsianBasicSegmentedAtom>& atoms);

}
