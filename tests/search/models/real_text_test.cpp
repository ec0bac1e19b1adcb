#include "foundation/text/unicode_classes.hpp"
#include "foundation/text/utf8.hpp"
#include "sample_engine/glyphs.hpp"
#include "search/models/bigram_model.hpp"
#include "search/models/model_ressources.hpp"
#include "search/models/typographical_model.hpp"
#include "tests/search/readings.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <fstream>

// On text that no table was counted from, with the ressources of the sample engine.
namespace {

using common::TextDirection;
using sample::TextFlow;

const std::filesystem::path data = ASIAN_OCR_DATA;
constexpr int nb_lines = 200;

std::vector<std::u16string> read_lines(const std::string& language)
{
	constexpr std::size_t length = 30;
	std::vector<std::u16string> lines;
	std::ifstream file(data / "texts" / (language + ".txt"));
	for (std::string paragraph; lines.size() < nb_lines && std::getline(file, paragraph);) {
		const std::u16string text = common::decode_utf8(paragraph);
		if (text.size() >= length)
			lines.push_back(text.substr(0, length));
	}
	return lines;
}

template <class Model>
std::shared_ptr<ocr::LanguageModel> attach(std::shared_ptr<Model> model, const std::string& language)
{
	ocr::ModelRessourcesManager manager;
	model->attach_ressources({data / language}, manager);
	return std::make_shared<ocr::LanguageModelImpl<Model>>(std::move(model));
}

std::u16string remove_spaces(std::u16string text)
{
	std::erase(text, u' ');
	return text;
}

struct Score
{
	int right = 0;
	int total = 0;

	void add(bool is_right)
	{
		right += is_right ? 1 : 0;
		++total;
	}
	double rate() const { return static_cast<double>(right) / total; }
};

bool is_best_reading(const ocr::BasicOCRResult& text, std::int32_t blob)
{
	for (std::int32_t other = text.blobs[blob].first_alternate; other != -1; other = text.blobs[other].first_alternate)
		if (text.blobs[other].local_proba > text.blobs[blob].local_proba)
			return false;
	return true;
}

TEST(RealText, ReadsBetterByItsPairs)
{
	for (const char* language : {"ja", "zh-hans", "zh-hant", "ko"}) {
		const auto model = std::make_shared<ocr::BigramModel>();
		model->settings.bigram_file_name = "bigrams.bin";
		const readings::Models models = {attach(model, language)};

		ocr::ModelRessourcesManager manager;
		const auto& monograms = manager.get_bigrams(data / language / "bigrams.bin")->get_monograms();
		std::vector<double> frequencies;
		frequencies.reserve(monograms.size());
		for (const auto& [character, proba] : monograms)
			frequencies.push_back(character == u' ' ? 0.0 : proba);
		std::discrete_distribution<std::size_t> distribution(frequencies.begin(), frequencies.end());
		std::mt19937 random(1);
		const auto draw = [&] { return monograms[distribution(random)].first; };

		Score before;
		Score after;
		for (const std::u16string& right_text : read_lines(language)) {
			ocr::BasicOCRResult text;
			const std::int32_t line = readings::add_ambiguous_line(text, right_text, 5, random, draw);
			for (const std::int32_t blob : readings::list_blobs(text, line))
				before.add(is_best_reading(text, blob));
			const std::u16string right = remove_spaces(right_text);
			const std::u16string read = remove_spaces(readings::decode(text, line, models, {}));
			ASSERT_EQ(read.size(), right.size());
			for (std::size_t i = 0; i < right.size(); ++i)
				after.add(read[i] == right[i]);
		}
		EXPECT_LT(before.rate(), 0.82) << language;
		EXPECT_GT(after.rate(), 0.92) << language;
	}
}

bool has_two_sizes(char16_t character)
{
	return common::is_small_kana(character) || common::is_large_kana_with_small_form(character);
}

// Gives the characters of a line their places in whole pixels, and each kana that has another size that one, as a better reading.
void set_line(ocr::BasicOCRResult& text, std::int32_t line, sample::GlyphRenderer& renderer, TextFlow flow)
{
	const bool in_line = flow == TextFlow::lines;
	double pen = 100.0;
	for (const std::int32_t blob : readings::list_blobs(text, line)) {
		const char16_t character = text.blobs[blob].value.front();
		const sample::GlyphMetrics glyph = renderer.measure(character, flow);
		const double left = (in_line ? pen : 1000.0) + glyph.left;
		const double top = (in_line ? 1000.0 : pen) + glyph.top;
		text.blobs[blob].coordinates = {std::ceil(left + glyph.width), std::ceil(top + glyph.height), std::floor(left), std::floor(top)};
		pen += glyph.advance;
		if (has_two_sizes(character)) {
			const std::u16string other_size(1, common::swap_kana_size(character));
			readings::add_alternative(text, blob, other_size, text.blobs[blob].local_proba + 0.05, text.get_next_blob(blob));
		}
	}
}

TEST(RealText, TellsTheSizesOfKanaApart)
{
	constexpr int pixels_per_em = 42;                         // 10 points at 300 dpi
	for (const char* font : {"IPA Mincho", "Motoya Cedar"}) { // neither is among the font metrics
		sample::GlyphRenderer renderer(sample::find_font(font), pixels_per_em);
		for (const TextFlow flow : {TextFlow::lines, TextFlow::columns}) {
			const auto model = std::make_shared<ocr::TypographicalModel>();
			model->settings.font_metrics_file = "font_metrics.bin";
			model->settings.fitFunction = {80.0, -3.0};
			model->set_text_direction(flow == TextFlow::lines ? TextDirection::horizontal : TextDirection::vertical);
			const readings::Models models = {attach(model, "ja")};

			Score kana;
			for (const std::u16string& right_text : read_lines("ja")) {
				const std::u16string right = remove_spaces(right_text);
				ocr::BasicOCRResult text;
				const std::int32_t line = page_builder::add_line(text, right);
				set_line(text, line, renderer, flow);
				const std::u16string read = readings::decode(text, line, models, {});
				ASSERT_EQ(read.size(), right.size());
				for (std::size_t i = 0; i < right.size(); ++i)
					if (has_two_sizes(right[i]))
						kana.add(read[i] == right[i]);
			}
			EXPECT_GT(kana.total, 100);
			EXPECT_GT(kana.rate(), 0.95) << font;
		}
	}
}

}
