#include "search/models/bigrams.hpp"
#include "search/models/font_metrics.hpp"
#include "search/models/language_model.hpp"
#include "serialization/resource_loader.hpp"
#include "tests/search/models/small_font.hpp"
#include "tests/support/model_files.hpp"

#include <gtest/gtest.h>

namespace {

using namespace test_support;
using Models = std::vector<std::shared_ptr<ocr::LanguageModel>>;

// As an engine file holds it. The index is that of the language model, the next one that of the model in it.
std::string make_xml_of_model(const std::string& name, int index, int version, const std::string& fields)
{
	const auto pointer = [](int its_index, int its_version, const std::string& value) {
		return "<is_allocated>1</is_allocated><shared_pointer_index>" + std::to_string(its_index) +
			"</shared_pointer_index><shared_pointer_value version=\"" + std::to_string(its_version) + "\">" + value +
			"</shared_pointer_value>";
	};
	return "<virtual_item><classNames><first>LanguageModelImpl(" + name + ")</first><second>LanguageModel</second></classNames>" +
		pointer(index, 0, "<originalGraph>" + pointer(index + 1, version, fields) + "</originalGraph>") + "</virtual_item>";
}

std::string make_xml_list(int size, const std::string& items)
{
	return "\n\n\n<value version=\"0\"><size_vect>" + std::to_string(size) + "</size_vect>" + items + "</value>";
}

std::string make_typographical_xml(int index, int nb_previous)
{
	return make_xml_of_model("TypographicalModel", index, 0,
		"<font_metrics_file><path>metrics.bin</path></font_metrics_file><max_nb_prev_elems>" + std::to_string(nb_previous) +
			"</max_nb_prev_elems><debug_log_dir><path>logs</path></debug_log_dir><print_debug_log>1</print_debug_log>"
			"<debug_log_file_name><path>a.log</path></debug_log_file_name><max_proba>0.75</max_proba><min_proba>0.25</min_proba>"
			"<dontTouchThreshold>0.125</dontTouchThreshold><fitFunction version=\"0\"><a>40</a><b>-3</b></fitFunction>");
}

std::string make_bigram_xml(int version)
{
	return make_xml_of_model("BigramModel", 0, version,
		"<bigram_file_name><path>bigrams.bin</path></bigram_file_name><fit_proba_ version=\"0\"><a>-45</a><b>0.5</b></fit_proba_>"
		"<max_proba>0.75</max_proba><min_proba>0.25</min_proba><skip_spaces_bigrams>0</skip_spaces_bigrams>");
}

std::string write_without_layout(Models& models)
{
	std::string file = write<common::XmlWriter>(models);
	std::erase_if(file, [](char character) { return character == '\n' || character == '\t'; });
	return file.substr(file.find("<value"));
}

TEST(LanguageModelFiles, HoldAllFieldsInTheirOrder)
{
	const std::string language = "<language version=\"0\"><tag>KOREAN</tag></language>";
	const std::string file = make_xml_list(4,
		make_bigram_xml(2) + make_xml_of_model("SingleCharCombinationModel", 2, 0, language) +
			make_xml_of_model("SpecialCharsModel", 4, 0, language) + make_typographical_xml(6, 1));
	Models models;
	read_xml(file, models);
	EXPECT_EQ(write_without_layout(models), file.substr(3));
	Models from_binary;
	read_binary(write<common::BinaryWriter>(models), from_binary);
	EXPECT_EQ(write_without_layout(from_binary), file.substr(3));
}

TEST(LanguageModelFiles, RefuseWhatCanNotWork)
{
	Models models;
	EXPECT_NE(error_of([&] {
		read_xml(make_xml_list(1, make_bigram_xml(1)), models);
	}).find("error, bigram model version is too old, please recompile your ressource"),
		std::string::npos);
	std::string empty = make_bigram_xml(2);
	empty.replace(empty.find("<originalGraph>"), std::string::npos,
		"<originalGraph><is_allocated>0</is_allocated></originalGraph></shared_pointer_value></virtual_item>");
	EXPECT_NE(error_of([&] { read_xml(make_xml_list(1, empty), models); }).find("LanguageModelImpl(BigramModel) has no originalGraph"),
		std::string::npos);
	// There is room for two.
	read_xml(make_xml_list(1, make_typographical_xml(0, 2'000'000)), models);
	EXPECT_EQ(write_without_layout(models), make_xml_list(1, make_typographical_xml(0, 2)).substr(3));
}

template <class Ressource>
std::shared_ptr<const Ressource> load_sample(const char* file)
{
	return common::load_ressource_by_extension<Ressource>(std::filesystem::path(ASIAN_OCR_DATA) / "ja" / file);
}

TEST(RessourceFiles, AnswerAlikeInBothEncodings)
{
	const auto bigrams = load_sample<ocr::Bigrams>("bigrams.bin");
	const auto xml_bigrams = load_sample<ocr::Bigrams>("bigrams.xml");
	EXPECT_EQ(bigrams->bigramsMap_.values, xml_bigrams->bigramsMap_.values);
	EXPECT_EQ(bigrams->monogramsMap_.values, xml_bigrams->monogramsMap_.values);
	EXPECT_GT(bigrams->get_bigram_proba(u'表', u'示', common::TextDirection::horizontal), 0.5F);
	for (const auto& [pair, proba] : bigrams->bigramsMap_.values) {
		ASSERT_EQ(bigrams->get_bigram_proba(pair.first, pair.second, common::TextDirection::horizontal), proba);
		ASSERT_EQ(xml_bigrams->get_bigram_proba(pair.first, pair.second, common::TextDirection::vertical), proba);
	}

	const auto metrics = load_sample<ocr::AllFontMetrics>("font_metrics.bin");
	const auto xml_metrics = load_sample<ocr::AllFontMetrics>("font_metrics.xml");
	ASSERT_GE(metrics->font_descriptions.size(), 4U);
	for (const auto& [character, glyph] : metrics->font_descriptions.front().features.values) {
		for (const bool is_rotated : {false, true}) {
			const common::Box box = metrics->get_average_glyph_box(character, is_rotated);
			ASSERT_EQ(box, xml_metrics->get_average_glyph_box(character, is_rotated));
		}
	}
}

ocr::Bigrams make_small_bigrams()
{
	ocr::Bigrams bigrams;
	bigrams.monogramsMap_ = sample::make_hash_table(std::vector<std::pair<char16_t, float>>{{u' ', 0.25F}, {u'<', 0.5F}});
	bigrams.bigramsMap_ = sample::make_hash_table(std::vector<std::pair<std::pair<char16_t, char16_t>, float>>{{{u'日', u'本'}, 0.5F}});
	bigrams.bigramsMapVertical_ = bigrams.bigramsMap_;
	return bigrams;
}

TEST(RessourceFiles, OfOlderVersionsAreReadOrRefused)
{
	ocr::Bigrams bigrams = make_small_bigrams();
	ocr::Bigrams read_bigrams;
	read_xml(write<common::XmlWriter>(bigrams), read_bigrams);
	EXPECT_EQ(read_bigrams.get_monogram_proba(u' '), 0.25F);
	EXPECT_EQ(read_bigrams.bigramsMapVertical_.values.size(), 1U);
	const std::string old_file = write<common::BinaryWriter>(bigrams, {{"value", 1}});
	ocr::Bigrams old_bigrams;
	read_binary(old_file, old_bigrams);
	EXPECT_EQ(old_bigrams.bigramsMap_.values.size(), 1U);
	EXPECT_TRUE(old_bigrams.bigramsMapVertical_.values.empty());

	ocr::AllFontMetrics metrics = {{make_small_font()}};
	metrics.font_descriptions[0].kerning =
		sample::make_hash_table(std::vector<std::pair<std::pair<char16_t, char16_t>, std::int32_t>>{{{u'A', u'V'}, -70}});
	const auto read_version = [&](const char* element, std::uint32_t version) {
		ocr::AllFontMetrics read;
		const std::string error = error_of([&] { read_binary(write<common::BinaryWriter>(metrics, {{element, version}}), read); });
		return error == "no error" ? std::to_string(read.font_descriptions.at(0).kerning.values.size()) : error;
	};
	EXPECT_EQ(read_version("item", 3), "1");
	EXPECT_EQ(read_version("item", 2), "0");
	EXPECT_EQ(read_version("item", 1), "Please recompile the font metrics resource. Version 2 is at least required.");
	EXPECT_EQ(read_version("second", 3),
		"GlyphMetrics object has been compiled with an old version of the compiler. Please recompile the resource.");
	metrics.average_proba = 0.0;
	EXPECT_EQ(read_version("item", 3), "error in font metrics : average_proba must be above 0");
	metrics.font_descriptions[0].features =
		sample::make_hash_table(std::vector<std::pair<char16_t, ocr::GlyphMetrics>>{{u' ', {}}, {u'1', {}}, {u'_', {}}});
	EXPECT_EQ(read_version("item", 3), "error in font metrics : the font Small has no 'M'");
}

template <class Ressource>
void expect_no_harm(Ressource ressource)
{
	const std::string file = write<common::BinaryWriter>(ressource);
	const auto is_read = [](const std::string& damaged) {
		Ressource read;
		return error_of([&] { read_binary(damaged, read); }) == "no error";
	};
	ASSERT_TRUE(is_read(file));
	for (std::size_t size = 0; size < file.size(); ++size)
		EXPECT_FALSE(is_read(std::string(file, 0, size))) << size;
	int nb_refused = 0;
	for (std::size_t i = 0; i < file.size(); ++i) {
		std::string damaged = file;
		damaged[i] = static_cast<char>(damaged[i] ^ 0xFF);
		nb_refused += is_read(damaged) ? 0 : 1;
	}
	EXPECT_GT(nb_refused, 0);
}

TEST(RessourceFiles, DoNoHarmWhenTheyAreDamaged)
{
	expect_no_harm(make_small_bigrams());
	expect_no_harm(ocr::AllFontMetrics{{make_small_font()}});
}

}
