#include "decision/decision_engine.hpp"
#include "search/models/special_chars_model.hpp"
#include "search/transducers/model_transducer.hpp"
#include "tests/support/model_files.hpp"

#include <gtest/gtest.h>

namespace {

using common::BinaryWriter;
using common::XmlWriter;

std::shared_ptr<ocr::LanguageModel> make_model()
{
	return std::make_shared<ocr::LanguageModelImpl<ocr::SpecialCharsModel>>(std::make_shared<ocr::SpecialCharsModel>());
}

// No setting has its default.
std::shared_ptr<ocr::OCREngine> make_engine()
{
	auto engine = std::make_shared<ocr::DecisionEngine>();
	engine->settings = {
		.name = "name",
		.font_metrics_file_name = "metrics.xml",
		.korean_dictionary_file_name = "words.bin",
		.change_image_size = true,
		.scale_factor = 0.5,
		.deskew_image = true,
		.contrast = 1,
		.threshold = 2,
		.smooth = 3,
		.one_line_at_a_time = true,
		.filter_spaces_between_asian_chars = true,
		.zorv_post_processing = true,
		.fast_combination_ = true,
		.print_result_as_text = true,
		.result_as_text_file = "text",
		.remove_horizontal_lines = false,
		.cut_half_width = true,
	};
	engine->parts.language_models_step1 = {make_model()};
	engine->parts.language_models_step2 = {make_model(), make_model()};
	return engine;
}

template <class Writer>
std::string write(std::uint32_t version)
{
	Writer writer(test_support::loaders());
	writer.versions = {{"pointer_value", version}};
	writer.write_engine(make_engine());
	return writer.text;
}

TEST(DecisionEngineFields, ComeBackAsFarAsTheVersionHasThem)
{
	for (std::uint32_t version = 0; version <= 18; ++version) {
		const auto check = [&](const std::shared_ptr<ocr::OCREngine>& read) {
			const auto engine = std::dynamic_pointer_cast<ocr::DecisionEngine>(read);
			ASSERT_NE(engine, nullptr);
			const ocr::DecisionEngineSettings& settings = engine->settings;
			EXPECT_EQ(settings.name, version > 1 ? "name" : "Decision Engine");
			EXPECT_EQ(settings.smooth, 3);
			EXPECT_TRUE(settings.deskew_image);
			EXPECT_EQ(settings.result_as_text_file, version > 2 ? "text" : "result.txt");
			EXPECT_EQ(settings.remove_horizontal_lines, version <= 3);
			EXPECT_EQ(settings.scale_factor, version > 4 ? 0.5 : 1.0);
			EXPECT_EQ(settings.cut_half_width, version > 5);
			EXPECT_EQ(settings.font_metrics_file_name, version > 7 ? "metrics.xml" : "error_font_metrics_was_not_defined.bin");
			EXPECT_EQ(settings.zorv_post_processing, version > 9);
			EXPECT_EQ(settings.korean_dictionary_file_name, version > 10 ? "words.bin" : "");
			EXPECT_EQ(settings.fast_combination_, version > 15);
			EXPECT_EQ(engine->parts.language_models_step1.size(), 1U);
			EXPECT_EQ(engine->parts.language_models_step2.size(), 2U);
			EXPECT_EQ(engine->parts.recognizer, nullptr);
		};
		SCOPED_TRACE(version);
		std::shared_ptr<ocr::OCREngine> engine;
		const std::string binary_file = write<BinaryWriter>(version);
		common::VexaSerializeReaderBinary binary(binary_file, test_support::loaders());
		binary("ocr_engine", engine);
		check(engine);
		const std::string xml_file = write<XmlWriter>(version);
		common::VexaSerializeReaderXml xml(xml_file, test_support::loaders());
		xml("ocr_engine", engine);
		check(engine);
	}
}

}
