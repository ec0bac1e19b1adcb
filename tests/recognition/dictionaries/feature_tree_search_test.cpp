/*
 * Checks the searches for the models nearest to a query, on small trees described by characters
 * and levels. The accurate search measures all models. The fast search ranks them by a coarse
 * distance from the table, measures the best few accurately and can go on from a good match along
 * the lists of similar models; the second step does the ranking and measuring among given
 * characters. Results gather in a heap of limited size, whose threshold also decides what is still
 * worth measuring.
 */
#include "recognition/dictionaries/accurate_distance.hpp"
#include "recognition/dictionaries/feature_tree_search.hpp"
#include "tests/recognition/dictionaries/small_tree.hpp"
#include "tests/support/error_of.hpp"
#include "tests/support/files.hpp"

#include <gtest/gtest.h>

#include <random>
#include <string>

namespace ocr {
namespace {

using Pairs = std::vector<std::pair<double, double>>;

// Lists the characters from the nearest on. Rotation is dropped, so an upright and a rotated b
// look the same here.
std::u16string characters_of(const NearestModels& nearest)
{
	std::u16string characters;
	for (const auto& [distance, model] : nearest.get_sorted())
		characters += model->value.unicode;
	return characters;
}

TEST(NearestModelsHeapTest, KeepsTheFirstOfEqualModels)
{
	// The models are equal numbers on purpose: the heap hands out pointers, and the test tells
	// them apart by address. The vector must therefore outlive the heap.
	const std::vector<int> models(4);
	NearestModelsHeap<int> nearest(2, 10.0);
	EXPECT_EQ(nearest.threshold(), 10.0);
	nearest.insert(5.0, models[0]);
	// 10.5 is above the starting threshold and is refused even though there is room. The threshold
	// stays at 10 until the heap is full, then becomes its worst distance.
	nearest.insert(10.5, models[1]);
	EXPECT_EQ(nearest.threshold(), 10.0);
	nearest.insert(5.0, models[1]);
	EXPECT_EQ(nearest.threshold(), 5.0);
	// A distance equal to the threshold does not displace an entry of a full heap. When 4.0 comes
	// next, the later of the two entries at 5.0 has to go.
	nearest.insert(5.0, models[2]);
	EXPECT_EQ(nearest.get_sorted().back().model, &models[1]);
	nearest.insert(4.0, models[3]);
	EXPECT_EQ(nearest.get_sorted().front().model, &models[3]);
	EXPECT_EQ(nearest.get_sorted().back().model, &models[0]);

	NearestModelsHeap<int> nothing(0);
	nothing.insert(1.0, models[0]);
	EXPECT_TRUE(nothing.entries.empty());
}

// One term after the other
double reference_distance(const std::vector<std::int32_t>& query, const OptimizedSingleCharacterProperties& model, std::size_t nb_features)
{
	std::int64_t sum = 0;
	for (std::size_t i = 0; i < std::min({query.size(), nb_features, model.average_bytes.size()}); ++i) {
		// An average byte stands for four units of the query and a weight byte for 64ths. Query
		// 200, average 40 and weight 16 give (200 - 160) * 16 / 64 = 10; the division cuts towards
		// zero in each term, before the squaring.
		const std::int64_t term = (query[i] - 4 * model.average_bytes[i]) * model.sqrt_inverse_covariance_matrix_diag_bytes[i] / 64;
		sum += term * term;
	}
	// The large queries can push the sum past 32 bits. Keeping its low 32 bits at the end equals a
	// 32-bit sum that wraps, in whatever order the terms are added; a negative outcome is then
	// raised to 1.
	return std::max(1.0, static_cast<std::int32_t>(sum) * 256.0);
}

TEST(AccurateDistanceTest, IsTheSumOfAllTermsForEveryLength)
{
	std::mt19937 random(1);
	const auto numbers = [&](auto& list, std::size_t size, std::uint32_t end) {
		list.resize(size);
		for (auto& number : list)
			number = static_cast<std::remove_reference_t<decltype(number)>>(random() % end);
	};
	// The lengths lie on, just below and just above multiples of 16, so that both full groups and
	// leftover features are reached. The fixed seed repeats the same numbers in each run.
	for (const std::size_t nb_features : {1, 15, 16, 17, 31, 301, 304})
		for (const std::uint32_t end : {10U, 1021U, 8192U, 9000U}) {
			OptimizedSingleCharacterProperties model;
			// Averages are bytes, so their limit is capped at 256 while the query may go far
			// beyond them.
			numbers(model.average_bytes, nb_features, end < 256 ? end : 256);
			numbers(model.sqrt_inverse_covariance_matrix_diag_bytes, nb_features, 256);
			std::vector<std::int32_t> query;
			numbers(query, nb_features, end);
			const std::string place = std::to_string(nb_features) + " features below " + std::to_string(end);
			EXPECT_EQ(AccurateDistance({}, query)(model), reference_distance(query, model, nb_features)) << place;
			EXPECT_EQ(AccurateDistance({}, query, 20)(model), reference_distance(query, model, 20)) << place;
			// For a length of 1 this leaves an empty query, whose distance is the lower bound of
			// 1.
			query.resize(nb_features - 1);
			EXPECT_EQ(AccurateDistance({}, query)(model), reference_distance(query, model, nb_features)) << place;
		}
}

TEST(FeatureTreeSearchTest, TheAccurateSearchMeasuresEveryModel)
{
	// From level 50 the models are 50, 10, 10 and 2 away. The rotated b at 40 and the c at 60 tie,
	// and the earlier model comes first.
	FeatureTree tree = make_small_tree({{{u'a'}, 100}, {{u'b', true}, 40}, {{u'c'}, 60}, {{u'b', true}, 48}});
	tree.only_accurate_dico = true;
	NearestModels nearest(3);
	accurate_search(tree, make_query(50), nearest);
	EXPECT_EQ(characters_of(nearest), u"bbc");
	EXPECT_EQ(nearest.get_sorted()[0].distance, accurate_distance_of(2));

	NearestModels of_characters(3);
	// The upright b has no entry in this tree and is passed over without an error.
	accurate_search_in_characters(tree, make_query(50), {{u'b'}, {u'b', true}, {u'a'}}, of_characters);
	EXPECT_EQ(characters_of(of_characters), u"bba");

	// The best distance less this value is 0, and the model's own coefficient of 7 is added, which
	// leaves 7.
	tree.accurate_dist_recenter_coef = accurate_distance_of(2);
	(*tree.all_accurate_elems)[3].normal_distribution_coef = 7.0;
	NearestModels recentred(1);
	accurate_search(tree, make_query(50), recentred);
	EXPECT_EQ(recentred.get_sorted()[0].distance, 7.0);

	const std::string refusal = "The feature dictionary you are using must only be used with the accurate search";
	EXPECT_EQ(test_support::error_of([&] { fast_search(tree, make_query(50), nearest, true); }), refusal);
	EXPECT_EQ(test_support::error_of([&] { second_step_search(tree, make_query(50), {}, nearest, 1, {}); }), refusal);
}

TEST(FeatureTreeSearchTest, TheFastSearchMeasuresItsBestFromTheFarthestOn)
{
	// The fast distance sums the squared code difference over 115 codes. From level 52, b is one
	// code away, 115, and d three, 115 * 9; a is farther still and falls outside the two
	// intermediate places. The rotated c takes part only when the last argument is true.
	FeatureTree tree = make_small_tree({{{u'a'}, 0}, {{u'b'}, 60}, {{u'c', true}, 52}, {{u'd'}, 80}});
	tree.nb_intermediate_elems = 2;
	NearestModels nearest(3);
	EXPECT_EQ(fast_search(tree, make_query(52), nearest, false).fast_log,
		(Pairs{{115 * 9, accurate_distance_of(28)}, {115, accurate_distance_of(8)}}));
	EXPECT_EQ(characters_of(nearest), u"bd");

	NearestModels with_rotated(3);
	EXPECT_EQ(fast_search(tree, make_query(52), with_rotated, true).fast_log,
		(Pairs{{115, accurate_distance_of(8)}, {10, 1}})); // the least distances that there are

	NearestModels filled(1);
	// The heap is already full at 50, so b with its fast distance of 115 is not measured at all.
	filled.insert(50.0, tree.all_accurate_elems->front());
	EXPECT_EQ(fast_search(tree, make_query(52), filled, true).fast_log, (Pairs{{10, 1}}));

	// The value is taken off the fast distance, 115 - 100 = 15, while the accurate distances stay
	// as they were.
	tree.fast_dist_recenter_coef = 100.0;
	NearestModels recentred(3);
	EXPECT_EQ(fast_search(tree, make_query(52), recentred, false).fast_log,
		(Pairs{{115 * 9 - 100, accurate_distance_of(28)}, {15, accurate_distance_of(8)}}));
}

TEST(FeatureTreeSearchTest, TheFastSearchLeavesOutOtherAspects)
{
	FeatureTree tree = make_small_tree({{{u'a'}, 40, 50.0, 50.0}});
	// The aspect is the feature right after the small ones, which is why it is appended to the
	// query. For a model with both ratios at 50, the limits 30 and 60 are themselves accepted.
	tree.height_width_ratio_index = nb_small_features;
	const std::pair<std::int32_t, std::u16string> aspects[] = {{29, u""}, {30, u"a"}, {60, u"a"}, {61, u""}};
	for (const auto& [aspect, characters] : aspects) {
		std::vector<std::int32_t> query = make_query(40);
		query.push_back(aspect);
		NearestModels nearest(1);
		fast_search(tree, query, nearest, true);
		EXPECT_EQ(characters_of(nearest), characters) << aspect;
	}
	NearestModels nearest(1);
	fast_search(tree, make_query(40), nearest, true); // without that feature
	EXPECT_EQ(characters_of(nearest), u"a");
}

// The start matches well enough; its list leads to b, and that of b past its first entry to c.
TEST(FeatureTreeSearchTest, AGoodMatchIsRefinedAmongSimilarModels)
{
	FeatureTree tree = make_small_tree({{{u'a'}, 80}, {{u'b'}, 100}, {{u'c'}, 92}, {{u'd'}, 120}, {{u'e'}, 92}});
	tree.height_width_ratio_index = 0;
	tree.fast_dist_good_match_threshold = 1000.0;
	// The start, a at level 80, is 12 away from the query and so just within this limit; its fast
	// distance of 115 is within the 1000 above.
	tree.accurate_dist_good_match_threshold = accurate_distance_of(13);
	tree.max_dist_good_match = accurate_distance_of(12);
	tree.optimality_ratio = 1.0;
	auto& neighbours = tree.similar_characters_differentiation.neighbours;
	neighbours[0] = {{5.0, 1}, {6.0, 3}};
	// Models c and e have the same level. Entry 4, which is e, stands first in this list and is
	// missing from the result, so it was passed over there.
	neighbours[1] = {{1.0, 4}, {2.0, 1}, {3.0, 2}, {1e12, 3}};
	neighbours[2] = {{1.0, 0}, {4.0, 1}, {5.0, 0}, {1e12, 3}};

	NearestModels nearest(3);
	const FastSearchLog log = fast_search(tree, make_query(92), nearest, true);
	EXPECT_EQ(log.fast_log, (Pairs{{115, accurate_distance_of(12)}}));
	EXPECT_EQ(log.good_match, RotatableChar{u'a'});
	// Each pair holds the distance of the model left behind and the number of the list entry
	// followed: 5.0 from a to b, then 3.0 from b to c.
	EXPECT_EQ(log.walk_log, (Pairs{{accurate_distance_of(12), 5.0}, {accurate_distance_of(8), 3.0}}));
	EXPECT_EQ(log.walk_count, 5U);
	EXPECT_EQ(log.walk_count_at_last_move, 2U);
	EXPECT_EQ(log.last_move_ratio, 3.0 / accurate_distance_of(8));
	EXPECT_EQ(characters_of(nearest), u"cba");

	// The walk needs a list for each model it moves to, and b now has none.
	neighbours.erase(1);
	EXPECT_EQ(test_support::error_of([&] { fast_search(tree, make_query(92), nearest, true); }), "get: key not found in hash map");
}

TEST(FeatureTreeSearchTest, TheSecondStepMeasuresTheBestOfTheListedCharacters)
{
	const FeatureTree tree = make_small_tree({{{u'a'}, 40}, {{u'b'}, 60}, {{u'c', true}, 80}, {{u'd'}, 52}});
	const test_support::TemporaryFolder folder;
	NearestModels nearest(5);
	// This entry is there before the search. Model d matches the query exactly, but it is not
	// among the listed characters and keeps its 1e9.
	nearest.insert(1e9, tree.all_accurate_elems->back());
	second_step_search(tree, make_query(52), {{u'a'}, {u'x'}, {u'c', true}, {u'b'}}, nearest, 2, folder.path);
	EXPECT_EQ(characters_of(nearest), u"bad");
	EXPECT_EQ(test_support::read_file(folder.path / "outputSecondStep1.txt"), "115 : a\n115 : b\n");
	// The first file has the fast distances, this one the heap at the end. 2621440 is 160 * 8 * 8
	// * 256 for b, and 5898240 the same with 12 for a.
	EXPECT_EQ(test_support::read_file(folder.path / "outputSecondStep2.txt"), "2.62144e+06 : b\n5.89824e+06 : a\n1e+09 : d\n");
}

}
}
