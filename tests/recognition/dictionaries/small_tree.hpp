#pragma once

#include "recognition/dictionaries/feature_tree.hpp"

#include <memory>
#include <utility>
#include <vector>

namespace ocr {

// In these dictionaries all 160 features of a model or a query have one level, from 0 to 159. The fast distance counts steps
// of 10 levels: it is 115 times the squared difference, the accurate one 160 x 256 times that of the levels.
constexpr int nb_small_features = 160;

inline std::vector<std::int32_t> make_query(std::int32_t level)
{
	std::vector<std::int32_t> query(nb_small_features, level);
	return query;
}

inline double accurate_distance_of(double difference)
{
	return nb_small_features * difference * difference * 256.0;
}

inline ComputationChache make_small_cache()
{
	ComputationChache cache;
	cache.end_dim = nb_small_features;
	cache.nb_bits_per_dim = 4;
	cache.nb_dim_per_group = 1;
	cache.max_average = 160.0;
	cache.diff_averages_div_max_index_cached = 10.0;
	cache.sqrt_inv_cov_discretiser.boundaries = {{.cut_point = 1.0}};
	return cache;
}

struct SmallModel
{
	RotatableChar value;
	std::int32_t level = 0; // a multiple of 4
	double min_aspect = 0.0;
	double max_aspect = 1000.0;
};

inline FeatureTree make_small_tree(const std::vector<SmallModel>& models)
{
	FeatureTree tree;
	tree.computation_cache = std::make_shared<ComputationChache>(make_small_cache());
	tree.computation_cache->compute_cache();
	tree.nb_intermediate_elems = 100;
	tree.similar_characters_differentiation.accurate_objects = tree.all_accurate_elems;
	for (const SmallModel& model : models) {
		constexpr std::int32_t nb_codes = 16;
		FastSingleCharacterProperties fast;
		fast.compressed_rows.assign(nb_fast_features, nb_codes + model.level / 10);
		fast.nbFirstFeaturesToUse = nb_fast_features;
		fast.computation_cache = tree.computation_cache;
		fast.value = model.value;
		fast.min_width_height_ratio = model.min_aspect;
		fast.max_width_height_ratio = model.max_aspect;
		tree.value_to_index[model.value].push_back(static_cast<std::int32_t>(tree.all_fast_elems->size()));
		tree.all_fast_elems->push_back(std::move(fast));

		OptimizedSingleCharacterProperties accurate;
		accurate.value = model.value;
		accurate.average_bytes.assign(nb_small_features, static_cast<std::uint8_t>(model.level / 4));
		accurate.sqrt_inverse_covariance_matrix_diag_bytes.assign(nb_small_features, 64);
		tree.all_accurate_elems->push_back(std::move(accurate));
	}
	return tree;
}

}
