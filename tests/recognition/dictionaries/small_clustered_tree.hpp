/*
 * Builds by hand a small tree of clusters whose distances can be worked out on paper. The
 * comparator gets tables of least, greatest and average cost for each difference of codes, the
 * projection just copies the first ten features, and each cluster becomes a key of equal words
 * with a matching average.
 */
#pragma once

#include "recognition/dictionaries/clustered_tree.hpp"
#include "tests/recognition/dictionaries/small_tree.hpp"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace ocr {

// In these dictionaries the components are the first ten features of `small_tree.hpp`, and all values of a cluster have one
// level. A code stands for 64 levels, a key word for a single code.
constexpr int nb_small_components = 10;

inline std::vector<std::int32_t> make_components(std::int32_t level)
{
	std::vector<std::int32_t> components(nb_small_components, level);
	return components;
}

struct SmallCluster
{
	std::vector<RotatableChar> values;
	std::uint8_t level = 0;
};

inline ClusterComparator make_small_comparator()
{
	constexpr std::int32_t nb_codes = 4;
	ClusterComparator comparator;
	comparator.discretization_factor = 1.0 / 64.0;
	comparator.inv_discretization_actor = 64.0;
	comparator.min_values = make_components(0);
	comparator.max_values = make_components(255);
	comparator.map_cache = {{{{7, 8}}, 9}};
	comparator.max_nb_bits_per_dim = 2;
	comparator.bucket_size = 3;
	// Codes two apart stand for levels more than 64 and less than 192 apart, hence a least cost of
	// 4096 and a greatest of 4096 * 9 = 36864. Entry 0 is for difference -4, so a difference d is
	// found at d + 4.
	for (std::int32_t difference = -nb_codes; difference < nb_codes; ++difference) {
		const std::int32_t size = std::abs(difference);
		comparator.cache_min.push_back(4096 * std::max(size - 1, 0) * std::max(size - 1, 0));
		comparator.cache_max.push_back(4096 * (size + 1) * (size + 1));
		comparator.cache_average.push_back(1000 * size * size);
	}
	return comparator;
}

inline FeatureTreeWithClustering make_small_clustered_tree(const std::vector<SmallCluster>& clusters)
{
	FeatureTreeWithClustering tree;
	tree.comparator = make_small_comparator();
	tree.pca_transform = DenseMatrix(nb_small_features, nb_small_components);
	tree.pca_recenter.data.assign(nb_small_components, 0.0);
	tree.pca_recenter_stl = make_components(0);
	for (std::size_t i = 0; i < nb_small_components; ++i) {
		// The two matrices must describe the same projection: this one has a column for each
		// component, the fixed-point one a row.
		tree.pca_transform.at(i, i) = 1.0;
		tree.trans_pca_transform_stl.emplace_back(nb_small_features)[i] = tree.get_fixed_point_scale();
	}
	for (const auto& [values, level] : clusters) {
		// The added 4 fits the shifted tables: level 130 has code 2 and word 6, and 6 less a query
		// code of 2 is entry 4, difference 0.
		const auto word = static_cast<std::uint16_t>(level / 64 + 4);
		tree.all_clusters.push_back({{std::vector<std::uint16_t>(nb_small_components, word), {}}, values});
		tree.all_clusters.back().average.data.assign(nb_small_components, level);
	}
	// Comes last, when the comparator, projection and clusters are all in place.
	tree.finish();
	return tree;
}

}
