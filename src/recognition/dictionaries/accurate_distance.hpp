#pragma once

#include "recognition/dictionaries/feature_tree.hpp"

#include <cstdint>
#include <optional>
#include <vector>

namespace ocr {

// The weighted distance from one query to the models of a tree, recentred as the tree wants it and at least 1.
class AccurateDistance
{
public:
	// Only the first features are compared when `nb_features` says so.
	AccurateDistance(const FeatureTree& tree, std::vector<std::int32_t> its_query, std::optional<std::int32_t> nb_features = {});

	double operator()(const OptimizedSingleCharacterProperties& model) const;

private:
	std::uint32_t sum_of_squares(const OptimizedSingleCharacterProperties& model) const;

	std::vector<std::int32_t> query;
	std::vector<std::int16_t> quadrupled_query; // empty when a feature is too large for it
	double recentring;
};

}
