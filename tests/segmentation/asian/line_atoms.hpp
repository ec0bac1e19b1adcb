#pragma once

#include "segmentation/asian/atom_extraction.hpp"
#include "tests/support/text_page.hpp"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace test_support {

// The atoms of each line of the page, by where its characters were written.
inline std::vector<std::vector<std::int32_t>> extract_line_atoms(
	const TextPage& page, common::Pool<ocr_asian::AsianBasicSegmentedAtom>& atoms)
{
	std::vector<std::vector<std::int32_t>> lines(static_cast<std::size_t>(page.get_nb_lines()));
	for (const std::int32_t atom : ocr_asian::extract_atoms(page.make_bitonal(), atoms)) {
		for (const PlacedGlyph& glyph : page.get_glyphs()) {
			if (common::overlap(atoms[atom].box, to_double(glyph.ink))) {
				lines[static_cast<std::size_t>(glyph.line)].push_back(atom);
				break;
			}
		}
	}
	return lines;
}

}
