#include "recognition/features/gabor_extractor.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

#include <cmath>

namespace ocr {
namespace {

TEST(GaborExtractor, ScalesToAMeanAndCaps)
{
	std::vector<double> features = {1.0, 2.0, 17.0, 0.0};
	scale_features(features, 50.0, 160.0);
	EXPECT_EQ(features, (std::vector<double>{10.0, 20.0, 160.0, 0.0}));
	features.assign(3, 0.0);
	scale_features(features, 50.0, 160.0);
	EXPECT_EQ(features, std::vector<double>(3, 0.0));
}

TEST(GaborExtractor, HasAFilterForEachWindowWavelengthAndAngle)
{
	for (const auto& [settings, nb_features] :
		{std::pair(GaborSettings{}, 300), {{.minWavelength = 11}, 150}, {{.minWavelength = 22}, 0}, {{.stepSize = 40, .nbAngles = 1}, 8}})
		EXPECT_EQ(GaborFeatureExtractor(settings).get_nb_features(), nb_features);
	for (const GaborSettings& settings : {GaborSettings{.stepSize = 0}, {.minWavelength = -1}, {.radius = 0.0}, {.radius = NAN}})
		EXPECT_NE(test_support::error_of([&] { GaborFeatureExtractor{settings}; }), "no error");
}

}
}
