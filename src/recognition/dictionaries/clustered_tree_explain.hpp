#pragma once

#include "recognition/dictionaries/clustered_tree.hpp"

#include <cstdint>
#include <string>
#include <vector>

namespace ocr {

// Tells, component by component, what parts a glyph from the character's cluster. Throws when the tree lacks the character.
std::string explain_cost(const FeatureTreeWithClustering& tree, RotatableChar character, const std::vector<std::int32_t>& query);

}
