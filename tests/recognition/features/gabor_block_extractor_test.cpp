#include "foundation/image/image_files.hpp"
#include "foundation/image/image_measurements.hpp"
#include "recognition/features/gabor_block_extractor.hpp"
#include "serialization/loader_registry.hpp"
#include "serialization/xml_reader.hpp"
#include "tests/support/error_of.hpp"
#include "tests/support/files.hpp"

#include <gtest/gtest.h>

#include <numeric>
#include <random>
#include <string>

namespace ocr {
namespace {

// As it stands in an engine file
struct Settings
{
	int stepSize = 12;
	int maxWavelength = 22;
	int minWavelength = 10;
	long nbAngles = 6;
	double radius = 8.0;
	bool permute_features = true;
	double nb_sigmas = 2.0;
};

std::shared_ptr<common::FeatureExtractor> load(const Settings& settings)
{
	std::string xml = "\n\n\n<extractor><classNames><first>GaborFeatureExtractorInlinedByBlock</first><second>FeatureExtractor</second>"
					  "</classNames><is_allocated>1</is_allocated><index>1</index><value version=\"1\">";
	for (const double value :
		{static_cast<double>(settings.stepSize), static_cast<double>(settings.maxWavelength), static_cast<double>(settings.minWavelength),
			static_cast<double>(settings.nbAngles), settings.radius, 0.0, settings.permute_features ? 1.0 : 0.0, 0.0, settings.nb_sigmas}) {
		std::string text = std::to_string(value);
		text.erase(text.find_last_not_of('0') + 1);
		if (text.back() == '.')
			text.pop_back();
		xml += "<field>" + text + "</field>";
	}
	xml += "</value></extractor>";
	const common::LoaderRegistry registry = common::make_loader_registry();
	common::VexaSerializeReaderXml reader(xml, registry);
	std::shared_ptr<common::FeatureExtractor> extractor;
	reader("extractor", extractor);
	return extractor;
}

std::shared_ptr<common::FeatureExtractor> load_attached(const Settings& settings = {})
{
	std::shared_ptr<common::FeatureExtractor> extractor = load(settings);
	extractor->init_ressources({});
	return extractor;
}

common::BasicImage make_grey_glyph()
{
	std::mt19937 random(1);
	common::BasicImage glyph(40, 30, common::ImageKind::grey);
	std::generate_n(glyph.get_data(), 40 * 30, [&] { return static_cast<std::uint8_t>(random() % 2 == 0 ? 128 : 129); });
	return glyph;
}

std::vector<double> extract(common::FeatureExtractor& extractor, const common::Image& glyph)
{
	std::vector<double> features;
	extractor.extract_features(glyph, features, nullptr);
	return features;
}

TEST(GaborBlockExtractor, OrdersFeaturesFromTheMiddleOutwards)
{
	const auto natural = load_attached({.permute_features = false});
	const auto permuted = load_attached();
	const std::vector<double> features = extract(*natural, make_grey_glyph());
	std::vector<double> expected{features[300]};
	for (const std::ptrdiff_t block : {12, 13, 17, 18, 6, 7, 8, 11, 16, 9, 14, 19, 21, 22, 23, 24, 0, 1, 2, 3, 4, 5, 10, 15, 20})
		expected.insert(expected.end(), features.begin() + 12 * block, features.begin() + 12 * (block + 1));
	EXPECT_EQ(extract(*permuted, make_grey_glyph()), expected);
	EXPECT_EQ(extract(*permuted->clone(), make_grey_glyph()), expected);

	EXPECT_EQ(permuted->get_feature_index("std_dev_ratio"), 0);
	EXPECT_EQ(natural->get_feature_index("std_dev_ratio"), 300);
	EXPECT_EQ(permuted->get_feature_name(0), "std_dev_ratio");
	EXPECT_EQ(natural->get_feature_name(0), "0");
	EXPECT_EQ(natural->get_feature_index("17"), 17);
}

// Every dictionary that was ever made holds such numbers.
TEST(GaborBlockExtractor, KeepsItsFeatureValues)
{
	common::BasicImage glyph(30, 20, common::ImageKind::bitonal);
	for (std::int32_t y = 0; y < 30; ++y)
		for (std::int32_t x = 0; x < 20; ++x)
			glyph.set_pixel(x, y, x < 4 || y >= 26 ? 1 : 0);
	std::vector<std::int32_t> features;
	load_attached()->extract_int_features(glyph, features, nullptr);
	ASSERT_EQ(features.size(), 301U);
	EXPECT_EQ(std::vector(features.begin(), features.begin() + 8), (std::vector{62, 166, 213, 402, 626, 426, 217, 61}));
	std::int64_t sum = 0;
	for (std::size_t i = 0; i < features.size(); ++i)
		sum += static_cast<std::int64_t>(i + 1) * features[i];
	EXPECT_EQ(sum, 9'319'535);
}

TEST(GaborBlockExtractor, ScalesResponsesToOneMean)
{
	const auto extractor = load_attached({.permute_features = false});
	std::vector<double> features = extract(*extractor, make_grey_glyph());
	const double aspect = features.back();
	features.pop_back();
	EXPECT_NEAR(std::accumulate(features.begin(), features.end(), 0.0), 300 * 200.0, 1e-6);

	common::BasicImage bitonal = make_grey_glyph();
	bitonal.binarize(128);
	const common::BlackPixelMoments moments = common::compute_black_pixel_moments(bitonal);
	EXPECT_NEAR(aspect, 80.0 * std::sqrt(moments.sigma_x / moments.sigma_y), 1e-9);

	features.push_back(aspect);
	EXPECT_EQ(extract(*extractor, bitonal), features);
}

TEST(GaborBlockExtractor, DoesNotCapTheAspect)
{
	const auto extractor = load_attached();
	common::BasicImage line(1, 4000, common::ImageKind::bitonal);
	line.fill_black();
	EXPECT_GT(extract(*extractor, line).front(), 1020.0);
	EXPECT_EQ(extract(*extractor, common::BasicImage(9, 9, common::ImageKind::bitonal)).front(), 1020.0);
}

TEST(GaborBlockExtractor, RefusesWhatItHasNoFiltersFor)
{
	const std::string other_filters = "the settings of GaborFeatureExtractorInlinedByBlock are not those of its filters";
	for (const Settings& settings : {Settings{.radius = 10.0}, Settings{.nb_sigmas = 3.0}, Settings{.stepSize = 6},
			 Settings{.minWavelength = 12}, Settings{.nbAngles = 2000000000}})
		EXPECT_EQ(test_support::error_of([&] { load_attached(settings); }), other_filters);
	for (const Settings& settings : {Settings{.stepSize = 0}, Settings{.minWavelength = -1}, Settings{.radius = 0.0}})
		EXPECT_NE(test_support::error_of([&] { load_attached(settings); }), "no error");

	EXPECT_EQ(test_support::error_of([] { extract(*load({}), make_grey_glyph()); }),
		"the resources of GaborFeatureExtractorInlinedByBlock are not attached");
	for (const common::ImageKind kind : {common::ImageKind::colour, common::ImageKind::four_bytes})
		EXPECT_EQ(test_support::error_of([&] { extract(*load_attached(), common::BasicImage(8, 8, kind)); }),
			"FastGaborFeatureExtractor : RGB case not supported");
}

TEST(GaborBlockExtractor, RebuildsAnImageWhereItsFeaturesLie)
{
	const auto extractor = load_attached({.radius = 1.0, .nb_sigmas = 16.0}); // small filters are fast
	std::vector<double> features(301);
	features[25] = 400.0; // in the window around column 42, row 30
	const common::BasicImage image = extractor->rebuild_image(features);
	for (std::int32_t y = 0; y < 64; ++y)
		for (std::int32_t x = 0; x < 64; ++x) {
			const std::uint32_t grey = image.get_pixel(x, y);
			const bool is_near = std::abs(x - 42) <= 3 && std::abs(y - 30) <= 3;
			EXPECT_TRUE(is_near || (grey != 0 && grey != 255)) << x << ' ' << y;
		}
	EXPECT_EQ(test_support::error_of([&] { extractor->rebuild_image({1.0}); }), "can not rebuild an image from 1 features");
}

TEST(GaborBlockExtractor, WritesItsImagesIntoAFolderThatItMakes)
{
	const test_support::TemporaryFolder folder;
	const auto extractor = load_attached();
	extractor->set_debug_log_directory(folder.path / "new");
	extractor->set_print_debug_log(true);
	extract(*extractor, make_grey_glyph());
	EXPECT_EQ(common::load_image_file(folder.path / "new" / "original_image.tiff").get_width(), 30);
	EXPECT_EQ(common::load_image_file(folder.path / "new" / "normalized_image.tiff").get_width(), 64);
}

}
}
