/*
 * Checks the table of costs behind the fast distance: a tree of cuts turns weights into codes,
 * compress() turns the features of a query into codes, and compute_cache() fills the table for the
 * combinations of both. The cache tests take a small cache, change its fields and then call
 * compute_cache(), since the table follows the fields as they are at that call. Expected cells are
 * worked out by hand from weight, step and difference.
 */
#include "recognition/dictionaries/distance_cache.hpp"

#include "foundation/util/text_error.hpp"
#include "tests/recognition/dictionaries/small_tree.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

#include <numeric>

namespace ocr {
namespace {

// Cuts at 4, 2 and 6, with the leaves 1, 3, 5 and 7.
const QuantizerTree quantizer{
	.bit_depth = 2, .boundaries = {{4.0, 2, 1}, {2.0, 3, 2}, {6.0, 4, 3}, {1.0, 0, 0}, {3.0, 0, 0}, {5.0, 0, 0}, {7.0, 0, 0}}};

TEST(QuantizerTreeTest, PutsACutPointAboveTheCut)
{
	// The children of a node are given as offsets from the node itself: node 1 with 3 and 2 leads
	// to nodes 4 and 3. The value 4.0 goes up at the root and down at the cut 6, which gives the
	// bits 1 and 0, code 2.
	const std::pair<double, std::uint8_t> codes[] = {{-1.0, 0}, {1.9, 0}, {2.0, 1}, {4.0, 2}, {5.9, 2}, {6.0, 3}, {99.0, 3}};
	for (const auto& [value, code] : codes)
		EXPECT_EQ(quantizer.encode(value), code) << value;
	EXPECT_EQ(quantizer.decode(0), 1.0);
	EXPECT_EQ(quantizer.decode(1), 3.0);
	EXPECT_EQ(quantizer.decode(2), 5.0);
}

TEST(ComputationChacheTest, HasARowOfCostsForEachWeight)
{
	ComputationChache cache = make_small_cache();
	cache.diff_averages_div_max_index_cached = 2.5;
	cache.sqrt_inv_cov_discretiser = quantizer;
	cache.sqrt_inv_cov_bit_depth_ = 2;
	cache.compute_cache();
	// Two bits of weight make four rows, and each row has 32 columns for the feature codes. Cell 3
	// * 32 + 1 is thus weight code 3, decoded as 7, with feature code 1.
	ASSERT_EQ(cache.data.size(), 4U * 32U);
	// The middle of the second step is 3.75, cut to 3; that of the step in the middle stays 41.25.
	EXPECT_EQ(cache.data[1], 14);            // 1 x 38.25 squared / 100
	// 267.75 squared is 71690.1; divided by 100 and cut to a whole number this is 716.
	EXPECT_EQ(cache.data[3 * 32 + 1], 716);  // 7 x 38.25
	EXPECT_EQ(cache.data[3 * 32 + 16], 0);   // equal codes
	EXPECT_EQ(cache.data[3 * 32 + 31], 661); // 7 x (78 - 41.25) is 257.25, its square 66177.6
}

TEST(ComputationChacheTest, TakesEveryOtherFeatureFromTheSeventiethOn)
{
	ComputationChache cache = make_small_cache();
	cache.nb_bits_per_dim = 8;
	cache.max_average = 256.0;
	cache.compute_cache();
	std::vector<std::int32_t> query(nb_small_features);
	std::iota(query.begin(), query.end(), 0);
	// Values outside the range are clamped to the first and last code instead of wrapping: -5
	// becomes 0 and 256 becomes 255.
	query[0] = -5;
	query[1] = 256;
	const FeatureCodes codes = cache.compress(query);
	EXPECT_EQ(codes[0], 0U);
	EXPECT_EQ(codes[1], 255U);
	EXPECT_EQ(codes[69], 69U);
	// From code 70 on, code k comes from feature 71 + 2 * (k - 70), so the last one, 114, takes
	// feature 71 + 88 = 159.
	EXPECT_EQ(codes[70], 71U);
	EXPECT_EQ(codes[114], 159U);

	// An empty range has no step to divide by, and all codes become 0. The query that is one
	// feature short is refused even then.
	cache.max_average = cache.min_average;
	EXPECT_EQ(cache.compress(query), FeatureCodes{});
	query.pop_back();
	EXPECT_THROW(cache.compress(query), common::TextError);
}

TEST(ComputationChacheTest, AddsTheCostsOfPairs)
{
	ComputationChache cache = make_small_cache();
	// With an odd number of features the last pair has only a first member.
	cache.end_dim = 319;
	cache.nb_dim_per_group = 2;
	cache.sqrt_inv_cov_discretiser = {.bit_depth = 1, .boundaries = {{1.5, 2, 1}, {1.0, 0, 0}, {2.0, 0, 0}}};
	cache.sqrt_inv_cov_bit_depth_ = 1;
	testing::internal::CaptureStdout();
	cache.compute_cache();
	EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
	ASSERT_EQ(cache.data.size(), 4U * 32U * 32U);

	std::vector<std::int32_t> query(319, 30);
	query[1] = 20;
	const FeatureCodes codes = cache.compress(query);
	// The first feature of a pair is the high part: 30 gives code 3 and 20 gives code 2, so the
	// pair is 3 * 32 + 2 = 98.
	EXPECT_EQ(codes[0], 3U * 32U + 2U);
	EXPECT_EQ(codes[114], 3U * 32U); // without a second feature

	// In the second block: weight 2 for the first feature of a pair and 1 for the second.
	constexpr std::size_t width = 32;
	// A position is built from the model's codes, shifted by 16, and the query's pair is
	// subtracted from it. Here 1650 - 98 = 1552 is block 1, row 16, column 16, where both
	// differences are 0. One row further costs (2 x 1) squared, and three columns further adds (1
	// x 3) squared.
	const std::size_t same_codes = width * width + (16 + 3) * width + 16 + 2;
	EXPECT_EQ(cache.data[same_codes - codes[0]], 0);
	EXPECT_EQ(cache.data[same_codes + width - codes[0]], 4);
	EXPECT_EQ(cache.data[same_codes + width + 3 - codes[0]], 4 + 9);
}

TEST(ComputationChacheTest, ReportsWeightsThatLoseTheirCode)
{
	ComputationChache cache = make_small_cache();
	cache.end_dim = 320;
	cache.nb_dim_per_group = 2;
	cache.nb_bits_per_dim = 0;
	cache.sqrt_inv_cov_discretiser = quantizer;
	// Code 0 now decodes to 6.5, which encodes to 3 because it lies above the cuts 4 and 6. The
	// mismatch is printed, not thrown.
	cache.sqrt_inv_cov_discretiser.boundaries[3].cut_point = 6.5; // the leaf of code 0
	testing::internal::CaptureStdout();
	cache.compute_cache();
	EXPECT_EQ(testing::internal::GetCapturedStdout(),
		"index = 12  data.size = 4\nsqrtInvCovBitDepth_ = 0\nnbBitsPerDim_ = 0\nsqrtInvCov = 6.5\nsqrtInvCov2 = 6.5\n"
		"dim1 = 0\ndim2 = 3\ndim3 = 3\n");
}

TEST(ComputationChacheTest, RefusesSettingsThatLeadNowhere)
{
	const std::string exponent = "This function can manage exponents untill 62 included only. A negative exponent is forbidden.";
	const std::string loading = "error while loading ComputationCache, ";
	const std::pair<std::string, void (*)(ComputationChache&)> faults[] = {
		{exponent, [](ComputationChache& cache) { cache.nb_bits_per_dim = 63; }},
		{exponent, [](ComputationChache& cache) { cache.sqrt_inv_cov_bit_depth_ = -1; }},
		{loading + "the table would be too large", [](ComputationChache& cache) { cache.nb_bits_per_dim = 26; }},
		{loading + "the table would be too large",
			[](ComputationChache& cache) {
				// Each exponent is allowed by itself, but 2 to the power of 62 + 30 does not fit
				// in 64 bits, so the product needs its own check.
				cache.nb_bits_per_dim = 62;
				cache.sqrt_inv_cov_bit_depth_ = 30;
			}},
		{loading + "the compressed features are too few", [](ComputationChache& cache) { cache.end_dim = 159; }},
		{loading + "the compressed features are too few", [](ComputationChache& cache) { cache.nb_dim_per_group = 0; }},
		{loading + "the compressed features are too few", [](ComputationChache& cache) { cache.first_dim = -1; }},
		{loading + "a node of the quantizer lacks a child", [](ComputationChache& cache) { cache.sqrt_inv_cov_discretiser.bit_depth = 1; }},
		{loading + "a node of the quantizer lacks a child",
			[](ComputationChache& cache) {
				cache.sqrt_inv_cov_discretiser = quantizer;
				// Node 2 plus 5 is node 7, one past the last of the seven nodes.
				cache.sqrt_inv_cov_discretiser.boundaries[2].upper = 5;
			}},
		{loading + "the quantizer has no nodes or too many levels",
			[](ComputationChache& cache) { cache.sqrt_inv_cov_discretiser.boundaries.clear(); }},
	};
	for (const auto& [text, damage] : faults) {
		// Each fault gets a new cache, so an earlier one cannot cause the message.
		ComputationChache cache = make_small_cache();
		damage(cache);
		EXPECT_EQ(test_support::error_of([&] { cache.compute_cache(); }), text);
	}

	ComputationChache without_codes = make_small_cache();
	without_codes.nb_bits_per_dim = 62;
	EXPECT_NO_THROW(without_codes.compute_cache());
	EXPECT_TRUE(without_codes.data.empty());
}

}
}
