#include "recognition/features/gabor_image_rebuild.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

namespace ocr {
namespace {

class Valley : public common::Function
{
public:
	double value(const std::vector<double>& x) const override { return (x[0] - 3.0) * (x[0] - 3.0) + 10.0 * (x[1] + 1.0) * (x[1] + 1.0); }
	std::vector<double> gradient(const std::vector<double>& x) const override { return {2.0 * (x[0] - 3.0), 20.0 * (x[1] + 1.0)}; }
};

TEST(MinimizeFunction, GoesDownToTheLowestPoint)
{
	const std::vector<double> lowest = common::minimize_function({}, Valley(), {100.0, 100.0});
	EXPECT_NEAR(lowest[0], 3.0, 0.01);
	EXPECT_NEAR(lowest[1], -1.0, 0.01);
}

TEST(MinimizeFunction, TellsWhenItDoesNotComeToRest)
{
	EXPECT_EQ(test_support::error_of([] {
		common::minimize_function({.max_iterations = 1}, Valley(), {100.0, 100.0});
	}),
		"error, logistic function fit dit not reach convergence");
}

TEST(RebuildGaborImage, NeedsAFeatureForEachFilter)
{
	const GaborFeatureExtractor without_filters({.nbAngles = 0});
	EXPECT_EQ(
		test_support::error_of([&] { without_filters.rebuild_image({}); }), "can not rebuild an image from 0 features of 0 Gabor filters");
	const GaborFeatureExtractor extractor({.stepSize = 64});
	EXPECT_EQ(test_support::error_of([&] { extractor.rebuild_image(std::vector<double>(11)); }),
		"can not rebuild an image from 11 features of 12 Gabor filters");
}

}
}
