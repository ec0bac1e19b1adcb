#include "search/transducers/weights.hpp"

#include <gtest/gtest.h>

#include <limits>
#include <sstream>

namespace {

using ocr::AverageProba;

TEST(Weights, AreWrittenWithSixteenDigits)
{
	const std::pair<double, const char*> cases[] = {{0.5, "5.000000000000000e-1"}, {1.0, "1.000000000000000"}, {0.0, "0"},
		{0.3, "3.000000000000000e-1"}, {1000.0, "1.000000000000000e+3"}, {1e9, "1.000000000000000e+9"}, {1e-310, "9.999999999999"},
		{std::numeric_limits<double>::max(), "1.797693134862315e+308"}, {std::numeric_limits<double>::infinity(), "inf"},
		{std::numeric_limits<double>::quiet_NaN(), "nan"}};
	for (const auto& [value, text] : cases)
		EXPECT_EQ(ocr::write_double_scientific(value).substr(0, std::string(text).size()), text);

	EXPECT_EQ(ocr::to_text({0.5, 12}), "5.000000000000000e-1 ( nb pixels=12)");
	std::ostringstream out;
	out << AverageProba{0.5, 12, 12};
	EXPECT_EQ(out.str(), "5.000000000000000e-1 ( real nb pixels = 12 nb pixels = 12)");
}

TEST(Weights, AreComparedByValueThenByRealPixels)
{
	EXPECT_FALSE(ocr::is_better({0.5, 10, 3}, {0.5, 10, 99}));
	EXPECT_FALSE(ocr::is_better({0.5, 10, 99}, {0.5, 10, 3}));
	EXPECT_TRUE(ocr::is_better({0.5, 11, 0}, {0.5, 10, 99}));
	EXPECT_TRUE(ocr::is_better({0.6, 0, 0}, {0.5, 10, 99}));
}

TEST(Weights, CountPixelsInSinglePrecision)
{
	constexpr std::int32_t first_inexact = (1 << 24) + 1;
	EXPECT_EQ(ocr::lift({0.25, first_inexact}), (AverageProba{0.25, 1 << 24, 1 << 24}));
}

TEST(Weights, ExtendAPathWithCrossedCounts)
{
	const AverageProba small_blobs = ocr::extend({0.9, 10, 2}, {0.5, 3, 3}); // both count as five pixels, the divisor stays
	EXPECT_DOUBLE_EQ(small_blobs.value, 1.4);
	EXPECT_EQ(small_blobs.real_nb_pixels, 5);
	EXPECT_EQ(small_blobs.nb_pixels, 13);
	EXPECT_EQ(ocr::extend({0.5, 3, 0}, {1.0, 4, 0}), (AverageProba{0.75, 0, 7}));
}

TEST(Weights, OfAGraphAndAModelAreCombined)
{
	struct Case
	{
		AverageProba graph;
		AverageProba model;
		double value;
	};
	const Case cases[] = {
		{{0.7, 12, 12}, {0.5, 12, 12}, 0.7},         // no opinion
		{{0.9, 12, 12}, {0.9, 12, 12}, 0.81 / 0.82}, // agreement
		{{0.7, 12, 12}, {1.0, 0, 0}, 0.7},           // the model has seen no pixel
		{{0.7, 0, 0}, {1.0, 0, 0}, 1.0},
		{{0.0, 0, 0}, {1.0, 0, 0}, 0.0}, // contradiction
		{{0.5, 10, 10}, {0.1, 40, 40}, 0.1},
		{{0.9, 10, 10}, {0.2, 40, 40}, 0.4 * 0.75 + 0.18 / 0.26 * 0.25},
		{{0.9, 40, 40}, {0.2, 10, 10}, 0.9 * 0.75 + 0.18 / 0.26 * 0.25},
	};
	for (const Case& test : cases)
		EXPECT_NEAR(ocr::combine_with_model_weight(test.graph, test.model).value, test.value, 1e-12);

	const AverageProba crossed = ocr::combine_with_model_weight({0.5, 7, 10}, {0.5, 40, 40});
	EXPECT_EQ(crossed.real_nb_pixels, 40);
	EXPECT_EQ(crossed.nb_pixels, 7);
}

}
