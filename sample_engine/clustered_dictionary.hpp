#pragma once

#include "recognition/dictionaries/clustered_tree.hpp"
#include "recognition/dictionaries/feature_tree.hpp"

namespace sample {

// A cluster for each model of a dictionary, in the space where the models differ most.
ocr::FeatureTreeWithClustering make_clustered_dictionary(const ocr::FeatureTree& dictionary);

}
