#include "recognition/dictionaries/feature_tree_search.hpp"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>

namespace {

constexpr int nb_models = 6632; // of the Japanese dictionary
constexpr int nb_features = 301;

// Numbers without a meaning, but as many as a trained dictionary has.
ocr::FeatureTree make_tree()
{
	std::mt19937 random(1);
	const auto make_bytes = [&] {
		std::vector<std::uint8_t> bytes(nb_features);
		std::generate(bytes.begin(), bytes.end(), [&] { return static_cast<std::uint8_t>(random()); });
		return bytes;
	};
	ocr::FeatureTree tree;
	tree.nb_intermediate_elems = 100;
	tree.computation_cache = std::make_shared<ocr::ComputationChache>();
	ocr::ComputationChache& cache = *tree.computation_cache;
	cache.first_dim = 1;
	cache.end_dim = 161;
	cache.nb_bits_per_dim = 4;
	cache.nb_dim_per_group = 1;
	cache.max_average = 640.0;
	cache.diff_averages_div_max_index_cached = 40.0;
	cache.sqrt_inv_cov_discretiser = {.bit_depth = 1, .boundaries = {{30.0, 2, 1}, {20.0, 0, 0}, {40.0, 0, 0}}};
	cache.sqrt_inv_cov_bit_depth_ = 1;
	cache.compute_cache();
	for (int i = 0; i < nb_models; ++i) {
		ocr::OptimizedSingleCharacterProperties model;
		model.average_bytes = make_bytes();
		model.sqrt_inverse_covariance_matrix_diag_bytes = make_bytes();
		tree.all_accurate_elems->push_back(std::move(model));
		ocr::FastSingleCharacterProperties fast;
		fast.computation_cache = tree.computation_cache;
		for (std::size_t j = 0; j < ocr::nb_fast_features; ++j)
			fast.compressed_rows.push_back(static_cast<std::int32_t>(random() % 2 * 32 + 16 + random() % 16));
		tree.all_fast_elems->push_back(std::move(fast));
	}
	return tree;
}

const std::vector<std::int32_t> query(nb_features, 200);

void accurate_search(benchmark::State& state)
{
	const ocr::FeatureTree tree = make_tree();
	for (auto _ : state) {
		ocr::NearestModels nearest(20);
		ocr::accurate_search(tree, query, nearest);
		benchmark::DoNotOptimize(nearest.entries.data());
	}
}
BENCHMARK(accurate_search)->Unit(benchmark::kMicrosecond);

void fast_search(benchmark::State& state)
{
	const ocr::FeatureTree tree = make_tree();
	for (auto _ : state) {
		ocr::NearestModels nearest(20);
		ocr::fast_search(tree, query, nearest, true);
		benchmark::DoNotOptimize(nearest.entries.data());
	}
}
BENCHMARK(fast_search)->Unit(benchmark::kMicrosecond);

}
