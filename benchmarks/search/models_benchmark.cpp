#include "foundation/text/utf8.hpp"
#include "search/models/bigram_model.hpp"
#include "search/models/engine_agreement_model.hpp"
#include "search/models/model_ressources.hpp"
#include "search/models/special_chars_model.hpp"
#include "search/models/typographical_model.hpp"
#include "tests/search/readings.hpp"

#include <benchmark/benchmark.h>

#include <fstream>

namespace {

const std::filesystem::path data = std::filesystem::path(ASIAN_OCR_DATA) / "ja";

std::u16string read_text(std::size_t length)
{
	std::ifstream file(data.parent_path() / "texts" / "ja.txt");
	std::u16string text;
	for (std::string paragraph; text.size() < length && std::getline(file, paragraph);)
		text += common::decode_utf8(paragraph);
	std::erase(text, u' ');
	return text.substr(0, length);
}

void look_up_pair(benchmark::State& state)
{
	ocr::ModelRessourcesManager manager;
	const auto bigrams = manager.get_bigrams(data / "bigrams.bin");
	const std::u16string text = read_text(5000);
	std::size_t i = 0;
	for (auto _ : state) {
		benchmark::DoNotOptimize(bigrams->get_bigram_proba(text[i], text[i + 1], common::TextDirection::horizontal));
		i = i + 2 < text.size() ? i + 1 : 0;
	}
}
BENCHMARK(look_up_pair);

void fit_pair_to_fonts(benchmark::State& state)
{
	ocr::ModelRessourcesManager manager;
	const auto metrics = manager.get_font_metrics(data / "font_metrics.bin");
	const ocr::PlacedText previous = {u"日", false, {40, 40, 2, 3}};
	const ocr::PlacedText next = {u"本", false, {82, 41, 44, 2}};
	for (auto _ : state)
		benchmark::DoNotOptimize(metrics->best_font_fit_cost(previous, next, common::TextDirection::horizontal, nullptr));
	state.counters["fonts"] = static_cast<double>(metrics->font_descriptions.size());
}
BENCHMARK(fit_pair_to_fonts);

template <class Model>
std::shared_ptr<ocr::LanguageModel> attach(std::shared_ptr<Model> model)
{
	ocr::ModelRessourcesManager manager;
	model->attach_ressources({data}, manager);
	return std::make_shared<ocr::LanguageModelImpl<Model>>(std::move(model));
}

// With so many of: special characters, pairs, typography, agreement of recognisers
void decode_real_text(benchmark::State& state)
{
	const auto bigram_model = std::make_shared<ocr::BigramModel>();
	bigram_model->settings.bigram_file_name = "bigrams.bin";
	const auto typographical_model = std::make_shared<ocr::TypographicalModel>();
	typographical_model->settings.font_metrics_file = "font_metrics.bin";
	typographical_model->settings.fitFunction = {80.0, -3.0};
	const readings::Models models = {attach(std::make_shared<ocr::SpecialCharsModel>()), attach(bigram_model), attach(typographical_model),
		attach(std::make_shared<ocr::SingleCharCombinationModel>())};
	const readings::Models step1(models.begin(), models.begin() + 1);
	const readings::Models step2(models.begin() + 1, models.begin() + state.range(1));

	std::mt19937 random(1);
	const std::u16string others = read_text(5000);
	const auto draw = [&] { return others[std::uniform_int_distribution<std::size_t>(0, others.size() - 1)(random)]; };
	ocr::BasicOCRResult text;
	const std::int32_t line = readings::add_ambiguous_line(text, read_text(static_cast<std::size_t>(state.range(0))), 5, random, draw);
	for (auto _ : state) {
		for (const auto& model : models)
			model->clear_caches();
		benchmark::DoNotOptimize(readings::decode(text, line, step1, step2));
	}
}
BENCHMARK(decode_real_text)
	->ArgNames({"length", "models"})
	->Unit(benchmark::kMicrosecond)
	->Args({30, 1})
	->Args({30, 2})
	->Args({30, 3})
	->Args({30, 4})
	->Args({60, 4});

}
