#pragma once

#include "recognition/dictionaries/clustered_tree.hpp"
#include "recognition/dictionaries/feature_tree.hpp"
#include "sample_engine/glyph_samples.hpp"

#include <vector>

namespace sample {

// A cluster for each model of a dictionary, in a space of few dimensions that tells the models apart. The samples are those
// that the models were trained with, in the same order.
ocr::FeatureTreeWithClustering make_clustered_dictionary(
	const std::vector<CharacterSamples>& characters, const ocr::AccurateModels& models);

}
