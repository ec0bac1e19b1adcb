#include "recognition/dictionaries/same_proba.hpp"

namespace ocr {

CharacterSet SameProba::expand_character_set(const CharacterSet& set) const
{
	CharacterSet expanded = set;
	for (const auto& [character, partners] : same_proba_table.values)
		if (set.contains(character))
			for (const RotatableChar partner : partners)
				expanded.add(partner);
	return expanded;
}

}
