#include "recognition/dictionaries/clustered_tree.hpp"

#include "recognition/dictionaries/clustered_tree_explain.hpp"
#include "recognition/dictionaries/clustered_tree_search.hpp"
#include "serialization/binary_reader.hpp"
#include "serialization/binary_writer.hpp"
#include "serialization/loader_registry.hpp"
#include "serialization/model_file_writer.hpp"
#include "serialization/resource_loader.hpp"
#include "tests/recognition/dictionaries/small_clustered_tree.hpp"
#include "tests/support/error_of.hpp"
#include "tests/support/files.hpp"

#include <gtest/gtest.h>

#include <fstream>
#include <random>

namespace ocr {
namespace {

using test_support::error_of;

std::u16string values_of(const std::vector<ClusterMatch>& matches)
{
	std::u16string values;
	for (const auto& [distance, cluster] : matches)
		values += cluster->values.empty() ? u'-' : cluster->values.front().unicode;
	return values;
}

TEST(ClusteredTreeTest, AFileHoldsAllOfIt)
{
	FeatureTreeWithClustering written = make_small_clustered_tree({{{{u'a'}, {u'b', true}}, 200}, {{{u'b', true}}, 7}, {{}, 9}});
	written.pca_recenter.data.front() = 0.5; // all four parts of the projection differ in size or content
	written.pca_recenter_stl.pop_back();
	const test_support::TemporaryFolder folder;
	common::write_ressource_file(folder.path / "tree.bin", written);
	const auto tree = common::load_ressource_by_extension<FeatureTreeWithClustering>(folder.path / "tree.bin");
	EXPECT_EQ(tree->all_clusters[0].average.data, written.all_clusters[0].average.data);
	EXPECT_EQ(tree->comparator.map_cache, written.comparator.map_cache);
	EXPECT_EQ(tree->get_pca_transform().rows, 160);
	EXPECT_EQ(tree->get_pca_transform().data, written.pca_transform.data);
	EXPECT_EQ(tree->get_pca_recenter().data, written.pca_recenter.data);
	EXPECT_EQ(tree->get_trans_pca_transform_stl(), written.trans_pca_transform_stl);
	EXPECT_EQ(tree->get_pca_recenter_stl(), written.pca_recenter_stl);
	EXPECT_EQ(tree->get_character_set().to_string(false, true), u"arotated(b)");
	EXPECT_EQ(tree->rotated_clusters, (std::vector<std::size_t>{1, 2}));

	for (const auto& [element, text] : {std::pair("feature_tree_with_clustering", "Fast dictionary deprecated, please recompile it."),
			 std::pair("clusterComparator", "Please recompile your dictionary, version too old")}) {
		const common::LoaderRegistry no_classes;
		common::BinaryWriter writer(no_classes);
		writer.versions[element] = 1;
		EXPECT_NE(error_of([&] {
			writer(FeatureTreeWithClustering::root_element, written);
			std::ofstream(folder.path / "old.bin", std::ios::binary) << writer.text;
			common::load_ressource_by_extension<FeatureTreeWithClustering>(folder.path / "old.bin");
		}).find(text),
			std::string::npos);
	}
}

TEST(ClusteredTreeTest, RefusesWhatSearchesWouldStumbleOver)
{
	struct Fault
	{
		const char* text;
		void (*damage)(FeatureTreeWithClustering&);
	};
	using Tree = FeatureTreeWithClustering;
	const Fault faults[] = {
		{"its codes do not fit into key words", [](Tree& tree) { tree.comparator.max_nb_bits_per_dim = -1; }},
		{"its codes do not fit into key words", [](Tree& tree) { tree.comparator.bucket_size = 33; }},
		{"its comparator has too few components", [](Tree& tree) { tree.comparator.min_values.pop_back(); }},
		{"a cluster has not one value for each component", [](Tree& tree) { tree.all_clusters[0].average.data.push_back(1); }},
		{"a cluster has too few key words", [](Tree& tree) { tree.all_clusters[0].average.cache.pop_back(); }},
		{"a key word lies outside the tables of costs",
			[](Tree& tree) { tree.all_clusters[0].average.cache[9] = 2; }}, // a query may have 3
		{"a key word lies outside the tables of costs", [](Tree& tree) { tree.all_clusters[0].average.cache[0] = 8; }},
		{"a key word lies outside the tables of costs", [](Tree& tree) { tree.comparator.cache_max.resize(4); }},
	};
	for (const auto& [text, damage] : faults) {
		Tree tree = make_small_clustered_tree({{{{u'a'}}, 10}});
		damage(tree);
		EXPECT_EQ(error_of([&] { tree.finish(); }), std::string("error while loading the clustered feature tree, ") + text);
	}
}

TEST(ClusteredTreeTest, ADamagedFileIsRefusedOrCanBeSearched)
{
	FeatureTreeWithClustering written = make_small_clustered_tree({{{{u'a'}}, 10}, {{{u'b', true}}, 100}});
	written.pca_transform = {}; // leaves more of the damage to the rest
	written.trans_pca_transform_stl.assign(nb_small_components, {1});
	const common::LoaderRegistry no_classes;
	common::BinaryWriter writer(no_classes);
	writer(FeatureTreeWithClustering::root_element, written);

	std::mt19937 random(1);
	int nb_searched = 0;
	for (int i = 0; i < 5000; ++i) {
		std::string damaged = writer.text;
		damaged[random() % damaged.size()] = static_cast<char>(random());
		common::VexaSerializeReaderBinary reader(damaged, no_classes);
		error_of([&] { // any other exception ends the test
			FeatureTreeWithClustering tree;
			reader(FeatureTreeWithClustering::root_element, tree);
			++nb_searched;
			for (const std::int32_t level : {-1000, 0, 100, 1 << 20}) {
				accurate_cluster_search(tree, make_components(level), 100000, false);
				fast_cluster_search(tree, make_components(level), 100000, -1, true);
				explain_cost(tree, {u'a'}, make_components(level));
			}
		});
	}
	EXPECT_GT(nb_searched, 1000);
}

TEST(ClusteredTreeTest, PacksCodesIntoKeyWords)
{
	struct Case
	{
		std::int32_t nb_bits;
		std::int32_t bucket_size;
		std::vector<std::int32_t> codes;
		std::vector<std::uint32_t> words;
	};
	for (const Case& test : {Case{3, 16, {1, 2, 3, 4, 5}, {0x1234, 0x5}}, Case{3, 16, {7, 7, 7, 7}, {0x7777}},
			 Case{3, 3, {1, 2}, {0, 1, 2}}, Case{0, 16, {0, 0}, {0}}}) {
		ClusterComparator comparator;
		comparator.max_nb_bits_per_dim = test.nb_bits;
		comparator.bucket_size = test.bucket_size;
		EXPECT_EQ(comparator.pack(test.codes), test.words);
	}
}

TEST(ClusteredTreeSearchTest, CodesTellWhatTheyLeaveOut)
{
	ClusterComparator comparator = make_small_comparator();
	comparator.min_values[3] = 100;
	const ComponentCodes codes = discretise(comparator, {0, -1, 255, 99, 256, 300});
	EXPECT_EQ(codes.codes, (std::vector<std::int32_t>{0, 0, 3, 0, 3, 3}));
	EXPECT_EQ(codes.corrections, (std::vector<CodeCorrection>{{1, -2}, {3, -2}, {4, 0}, {5, 44}}));
}

TEST(ClusteredTreeSearchTest, FindsTheNearestClusters)
{
	const FeatureTreeWithClustering tree =
		make_small_clustered_tree({{{{u'a'}}, 0}, {{{u'b', true}}, 130}, {{{u'c'}}, 190}, {{{u'd'}}, 250}, {{{u'e'}}, 132}});
	struct Case
	{
		const char* name;
		std::int32_t max_nb_clusters; // of the fast search; 99: the accurate one
		std::int32_t level;
		bool accept_rotated;
		std::u16string found;
	};
	constexpr std::int32_t accurate = 99;
	for (const Case& test : {
			 Case{"accurate", accurate, 131, true, u"bec"}, // ties stay in the order of the tree, a and d are too far away
			 Case{"accurate, upright", accurate, 131, false, u"ec"},
			 Case{"beyond 16 bits", accurate, (1 << 30) + 131, true, u"bec"}, // the squares wrap around to the same
			 Case{"fast", -1, 131, true, u"bceda"},
			 Case{"the first clusters alone", 2, 131, true, u"ba"},
			 Case{"none", 0, 131, true, u""},
		 }) {
		const std::vector<std::int32_t> query = make_components(test.level);
		constexpr std::int32_t max_distance = 100000;
		const std::vector<ClusterMatch> matches = test.max_nb_clusters == accurate
			? accurate_cluster_search(tree, query, max_distance, test.accept_rotated)
			: fast_cluster_search(tree, query, max_distance, test.max_nb_clusters, test.accept_rotated);
		EXPECT_EQ(values_of(matches), test.found) << test.name;
	}
}

TEST(ClusteredTreeSearchTest, KeepsSixtyClustersAndAllThatAreVeryNear)
{
	std::vector<SmallCluster> clusters;
	for (std::uint8_t level = 0; level < 250; ++level)
		clusters.insert(clusters.end(), 2, {{{u'a'}}, level});
	const FeatureTreeWithClustering tree = make_small_clustered_tree(clusters);
	struct Case
	{
		std::int32_t level;
		std::int32_t max_distance;
		std::size_t nb_found;
		std::int32_t last; // 10 times the square of the difference of the levels
	};
	for (const Case& test : {
			 Case{125, 40000, 78, 3610}, // 19 levels on each side
			 Case{0, 40000, 60, 8410},
			 Case{0, 8410, 58, 7840}, // the limit itself is too far
			 Case{125, 90, 10, 40},
			 Case{-100, 100000, 0, 0},
		 }) {
		const std::vector<ClusterMatch> matches = accurate_cluster_search(tree, make_components(test.level), test.max_distance, true);
		ASSERT_EQ(matches.size(), test.nb_found) << test.level << " " << test.max_distance;
		if (matches.empty())
			continue;
		EXPECT_EQ(matches.back().distance, test.last);
		EXPECT_LT(matches[0].cluster, matches[1].cluster);
	}
}

TEST(ClusteredTreeExplainTest, TellsWhatEachComponentCosts)
{
	const FeatureTreeWithClustering tree = make_small_clustered_tree({{{{u'a'}, {u'\u4E00', true}}, 200}});
	std::vector<std::int32_t> query = make_components(200);
	query[1] = 260;
	query[2] = 50;
	const std::string text = explain_cost(tree, {u'\u4E00', true}, query);
	EXPECT_EQ(text.find("value: rotated(\u4E00)\n"
						"----------------------- explanations of accurate cost ---------------------\n\n"
						" | index expected actual actual discretized ref discretized distance contribution (distance^2) "
						"min discretized distance min contribution max discretized distance max contribution\n"),
		0U);
	EXPECT_NE(text.find(" |2     200      50     0                  192             150      22500                     "
						"128                      16384            256                      65536           \n"),
		std::string::npos);
	// The corrections by hand: (4 + 2 x (256 - 200)) x 4 = 464, and 1 + (5 + 2 x 56) x 5 = 586 for the largest distance
	EXPECT_NE(text.find("\n\ncorrection: index = 1 , value = 4correction = 464\n\ntotal = 26100\ntotalMin = 16384\ntotalMax = 102400\n"),
		std::string::npos);
	EXPECT_NE(text.find("distance = 161.55494421403512\nmin discretized distance = 129.79984591670362\n"
						"discretized distance = 94.868329805051374\nmax discretized distance = 320.91431878306707\n\n"),
		std::string::npos);
	EXPECT_EQ(error_of([&] { explain_cost(tree, {u'\u4E00'}, query); }), "find_corresponding_cluster : cluster not found, value = \u4E00");

	FeatureTreeWithClustering outside = tree;
	outside.comparator.min_values[0] = 201;
	EXPECT_NE(explain_cost(outside, {u'a'}, query).find("\n\nproblem: corrections needed in ref vector\n"), std::string::npos);
}

}
}
