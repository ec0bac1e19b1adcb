#include "segmentation/asian/fitted_segmentor.hpp"

#include "segmentation/segmented_text.hpp"
#include "tests/segmentation/asian/segment.hpp"
#include "tests/support/error_of.hpp"
#include "tests/support/model_files.hpp"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using ocr::FittedSegmentor;
using test_support::error_of;

// Finds one word of one blob, and remembers the direction.
class OneWordSegmentor : public common::TextSegmentor
{
public:
	std::shared_ptr<TextSegmentor> clone() const override { return std::make_shared<OneWordSegmentor>(); }
	std::shared_ptr<common::RessourcesManager> create_ressources_manager() const override
	{
		return std::make_shared<common::RessourcesManager>();
	}
	void attach_ressources(const std::vector<std::filesystem::path>& /*search_path*/, common::RessourcesManager& /*manager*/) override {}
	common::SegmentedText& segment(const common::Image* /*grey_image*/, const common::Image& binarized_image,
		common::LanguageTag /*language*/, const ocr::UserDefinedZones* /*user_zones*/, common::ProgressMonitor& /*monitor*/,
		ocr::MetaData& /*metadata*/) override
	{
		text.clear_segmented_text();
		text.binarized_image = &binarized_image;
		text.lines.push_back({.first_word = 0, .proba = 0.5});
		text.words.push_back({.first_blob = 0, .proba = 0.0});
		text.blobs.push_back({.proba = 1.0});
		return text;
	}
	std::string get_class_name() const override { return "OneWordSegmentor"; }
	void set_debug_log_directory(const std::filesystem::path& /*directory*/) override {}
	void set_text_direction(common::TextDirection direction) override { text.text_direction = direction; }
	void set_despeckle_parameters(std::int32_t /*min_distance*/, std::int32_t /*max_pixels*/) override {}
	void set_lines_removal(bool /*horizontal*/, bool /*vertical*/) override {}

	ocr_asian::AsianBasicSegmentedText text;
};

TEST(FittedSegmentor, FitsProbabilities)
{
	const auto inner = std::make_shared<OneWordSegmentor>();
	FittedSegmentor source;
	source.sub_segmentor = inner;
	source.word_fit_function_ = {0.0, std::log(3.0)};
	source.blob_fit_function_ = {-0.001, 0.0};
	source.set_text_direction(common::TextDirection::vertical);
	EXPECT_EQ(inner->text.text_direction, common::TextDirection::vertical);

	const std::shared_ptr<common::TextSegmentor> clone = source.clone();
	source.sub_segmentor = nullptr;
	const common::BasicImage page(10, 10, common::ImageKind::bitonal);
	const common::SegmentedText& text = test_support::segment(*clone, page);
	EXPECT_DOUBLE_EQ(text.get_word_proba(0), 0.25);
	EXPECT_DOUBLE_EQ(text.get_line_proba(0), 0.5);
	EXPECT_NEAR(text.get_blob_proba(0), 1.0 / (1.0 + std::exp(-4.9995)), 1e-6); // never infinite
	EXPECT_EQ(text.get_binarized_image(), &page);
	EXPECT_EQ(error_of([&] { text.get_first_image(); }), "get_first_image not implemented in FittedSegmentedText");
}

TEST(FittedSegmentor, NeedsAnotherOne)
{
	FittedSegmentor segmentor;
	const std::string error = "error, the engine file names no sub_segmentor";
	EXPECT_EQ(error_of([&] { segmentor.clone(); }), error);
	EXPECT_EQ(error_of([&] { segmentor.create_ressources_manager(); }), error);
	EXPECT_EQ(error_of([&] { segmentor.set_text_direction(common::TextDirection::horizontal); }), error);
}

TEST(FittedSegmentor, LoadsOneWithinAnother)
{
	const auto inner = std::make_shared<FittedSegmentor>();
	inner->word_fit_function_ = {1.0, 2.0};
	FittedSegmentor written;
	written.sub_segmentor = inner;
	written.word_fit_function_ = {3.0, 4.0};
	written.blob_fit_function_ = {5.0, 6.0};
	FittedSegmentor loaded;
	test_support::read_binary(test_support::write<common::BinaryWriter>(written), loaded);
	EXPECT_EQ(loaded.word_fit_function_.b, 4.0);
	EXPECT_EQ(loaded.blob_fit_function_.a, 5.0);
	const auto* loaded_inner = dynamic_cast<const FittedSegmentor*>(loaded.sub_segmentor.get());
	ASSERT_NE(loaded_inner, nullptr);
	EXPECT_EQ(loaded_inner->word_fit_function_.b, 2.0);
	EXPECT_EQ(loaded_inner->sub_segmentor, nullptr);
}

}
