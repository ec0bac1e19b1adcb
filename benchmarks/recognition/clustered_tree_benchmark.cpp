/*
 * Times the accurate and the fast search for the clusters nearest to a query. Both run on the same
 * made-up tree with the same query and largest distance, so their times can be compared. Fixed
 * seeds make the data the same in each run.
 */
#include "recognition/dictionaries/clustered_tree_search.hpp"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>

namespace {

constexpr int nb_clusters = 6632; // of the Japanese dictionary
constexpr int nb_components = 40;
constexpr std::int32_t max_distance = 40000;

std::int32_t make_value(std::mt19937& random)
{
	// The clamp keeps rare outliers within a byte, which the averages are stored as.
	return std::clamp(static_cast<std::int32_t>(std::normal_distribution(127.5, 30.0)(random)), 0, 255);
}

std::vector<std::int32_t> make_query()
{
	// Another seed than that of the tree, or the query would repeat the values of the first
	// cluster.
	std::mt19937 random(2);
	std::vector<std::int32_t> query(nb_components);
	std::generate(query.begin(), query.end(), [&] { return make_value(random); });
	return query;
}

// Clusters as far from one another as trained ones. A key word holds four codes of 3 bits.
ocr::FeatureTreeWithClustering make_tree()
{
	std::mt19937 random(1);
	ocr::FeatureTreeWithClustering tree;
	tree.trans_pca_transform_stl.resize(nb_components);
	tree.comparator.discretization_factor = 1.0 / 32.0;
	tree.comparator.min_values.resize(nb_components);
	tree.comparator.max_nb_bits_per_dim = 3;
	tree.comparator.bucket_size = 16;
	for (std::vector<std::int32_t>* costs : {&tree.comparator.cache_min, &tree.comparator.cache_max, &tree.comparator.cache_average}) {
		// One cost for each value that a key word of 16 bits can have.
		costs->resize(1 << 16);
		std::generate(costs->begin(), costs->end(), [&] { return static_cast<std::int32_t>(random() % 20000); });
	}
	for (int i = 0; i < nb_clusters; ++i) {
		ocr::ClusterAverage average;
		std::vector<std::int32_t> codes;
		for (int j = 0; j < nb_components; ++j) {
			const std::int32_t value = make_value(random);
			average.data.push_back(static_cast<std::uint8_t>(value));
			// Codes run from 8 to 15, as 200 gives 6 + 8 = 14. The divisor matches the
			// discretization factor set above.
			codes.push_back(value / 32 + 8);
		}
		for (const std::uint32_t word : tree.comparator.pack(codes))
			average.cache.push_back(static_cast<std::uint16_t>(word));
		tree.all_clusters.push_back({average, {{u'a'}}});
	}
	// Called once all clusters are in, before any search.
	tree.finish();
	return tree;
}

void search_clusters_accurately(benchmark::State& state)
{
	// Tree and query are made outside the loop, so that only the search is timed. DoNotOptimize
	// keeps the compiler from dropping a result that nobody uses.
	const ocr::FeatureTreeWithClustering tree = make_tree();
	const std::vector<std::int32_t> query = make_query();
	for (auto _ : state)
		benchmark::DoNotOptimize(ocr::accurate_cluster_search(tree, query, max_distance, true));
}
BENCHMARK(search_clusters_accurately);

void search_clusters_fast(benchmark::State& state)
{
	const ocr::FeatureTreeWithClustering tree = make_tree();
	const std::vector<std::int32_t> query = make_query();
	for (auto _ : state)
		benchmark::DoNotOptimize(ocr::fast_cluster_search(tree, query, max_distance, -1, true));
}
BENCHMARK(search_clusters_fast);

}
