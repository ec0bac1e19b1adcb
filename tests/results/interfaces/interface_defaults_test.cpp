#include "foundation/image/basic_image.hpp"
#include "results/interfaces/feature_extractor.hpp"
#include "results/interfaces/ocr_engine.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

#include <sstream>

namespace {

using test_support::error_of;

// Provides nothing but what an engine has to.
class BareEngine : public ocr::OCREngine
{
public:
	std::shared_ptr<common::RessourcesManager> create_ressources_manager() const override
	{
		return std::make_shared<common::RessourcesManager>();
	}
	void attach_ressources(const std::vector<std::filesystem::path>& /*search_path*/, common::RessourcesManager& manager) override
	{
		attached = &manager;
	}
	std::string get_class_name() const override { return "BareEngine"; }
	std::int32_t get_nb_languages() const override { return 0; }
	common::LanguageTag get_nth_language(std::int32_t /*n*/) const override { return common::LanguageTag::NOLANGUAGE; }
	std::shared_ptr<ocr::OCRResult> read(
		const common::Image& /*image*/, common::ProgressMonitor& /*monitor*/, ocr::MetaData& /*metadata*/) override
	{
		return nullptr;
	}
	void set_text_direction(common::TextDirection /*direction*/) override {}

	const common::RessourcesManager* attached = nullptr;
};

TEST(OCREngineTest, WhatAnEngineCannotDoCanStillBeSwitchedOff)
{
	BareEngine engine;
	EXPECT_NO_THROW(engine.set_deskew(false));
	EXPECT_NO_THROW(engine.set_auto_orientation(false));
	EXPECT_NO_THROW(engine.set_undithering(false));
	EXPECT_NO_THROW(engine.set_despeckle(7, 0));

	EXPECT_EQ(error_of([&] { engine.set_deskew(true); }), "set_deskew is not implemented for your engine.");
	EXPECT_EQ(error_of([&] { engine.set_despeckle(0, 1); }), "set_despeckle is not implemented for your engine.");
	EXPECT_EQ(error_of([&] { engine.clone(); }), "the function clone() is not implemented for class BareEngine");
}

TEST(OCREngineTest, EnginesShareTheManagerOfTheirHolder)
{
	BareEngine first;
	BareEngine second;
	std::shared_ptr<common::RessourcesManager> holder;
	first.init_ressources({}, holder);
	const auto manager = holder;
	second.init_ressources({}, holder);

	ASSERT_NE(manager, nullptr);
	EXPECT_EQ(holder, manager);
	EXPECT_EQ(first.attached, manager.get());
	EXPECT_EQ(second.attached, manager.get());
}

class FixedFeatures : public common::FeatureExtractor
{
public:
	explicit FixedFeatures(std::vector<double> values) : fixed_features(std::move(values)) {}
	std::int32_t get_nb_features() const override { return static_cast<std::int32_t>(fixed_features.size()); }
	void extract_features(const common::Image& /*image*/, std::vector<double>& features, common::BoxEndsInside* /*ends*/) override
	{
		features = fixed_features;
	}
	common::BasicImage rebuild_image(const std::vector<double>& /*features*/) const override { return {}; }
	void set_debug_log_directory(const std::filesystem::path& /*directory*/) override {}
	void set_print_debug_log(bool /*print*/) override {}
	void set_text_setting(const std::string& /*setting*/) override {}

private:
	std::vector<double> fixed_features;
};

TEST(FeatureExtractorTest, RoundsFeaturesToTheNearestInteger)
{
	FixedFeatures extractor({2.5, -2.5, 0.49, -0.51});
	std::vector<std::int32_t> features = {9, 9, 9, 9, 9};
	extractor.extract_int_features(common::BasicImage(), features, nullptr);
	EXPECT_EQ(features, (std::vector<std::int32_t>{3, -2, 0, -1}));
}

TEST(FeatureExtractorTest, PrintsFeaturesAsATable)
{
	std::ostringstream out;
	FixedFeatures({}).print_features(out, std::vector<double>{2.0, 0.1});
	EXPECT_EQ(out.str(),
		" | index name value              \n"
		"-|-------------------------------\n"
		" |0     0    2                  \n"
		" |1     1    0.10000000000000001\n");
}

TEST(FeatureExtractorTest, TakesANameForAnIndex)
{
	const FixedFeatures extractor({});
	EXPECT_EQ(extractor.get_feature_index("-12"), -12);
	EXPECT_THROW(extractor.get_feature_index("abc"), std::exception);
}

}
