#include "foundation/platform/prepro_library.hpp"
#include "segmentation/asian/line_image.hpp"
#include "segmentation/asian/word_builder.hpp"
#include "tests/segmentation/asian/line_atoms.hpp"

#include <benchmark/benchmark.h>

namespace {

using common::LanguageTag;
using ocr_asian::AsianBasicSegmentedText;

// A4 at 300 dpi with some 1,600 characters.
const test_support::TextPage& get_page(bool is_vertical)
{
	static const auto make = [](sample::TextFlow flow) {
		test_support::TextPage page;
		page.fill(test_support::sample_text(LanguageTag::JAPANESE), {.flow = flow});
		return page;
	};
	static const test_support::TextPage lines = make(sample::TextFlow::lines);
	static const test_support::TextPage columns = make(sample::TextFlow::columns);
	return is_vertical ? columns : lines;
}

void extract_page_atoms(benchmark::State& state)
{
	const common::BasicImage page = get_page(false).make_bitonal();
	AsianBasicSegmentedText text;
	for (auto _ : state) {
		text.atoms.clear();
		benchmark::DoNotOptimize(extract_atoms(page, text.atoms));
	}
}

void clean_page_lines(benchmark::State& state)
{
	const bool is_vertical = state.range(0) != 0;
	const common::PreproFunctionTable& functions = common::load_prepro_library();
	AsianBasicSegmentedText text;
	const auto lines = test_support::extract_line_atoms(get_page(is_vertical), text.atoms);
	for (auto _ : state) {
		for (const std::vector<std::int32_t>& old_atoms : lines) {
			const auto line = clean_line(text.atoms, old_atoms, {.is_vertical = is_vertical, .despeckle_max_pixels = 5}, functions);
			for (const std::int32_t atom : line.atoms)
				text.atoms.remove(atom);
		}
	}
}

void build_page_words(benchmark::State& state)
{
	AsianBasicSegmentedText text;
	const auto lines = test_support::extract_line_atoms(get_page(false), text.atoms);
	for (auto _ : state) {
		text.clear_all_blobs_words_and_lines();
		for (const std::vector<std::int32_t>& atoms : lines)
			build_word(text, atoms, -1, false, {});
	}
	state.counters["blobs"] = text.get_nb_blobs();
	state.counters["characters"] = static_cast<double>(get_page(false).get_glyphs().size());
}

BENCHMARK(extract_page_atoms)->Unit(benchmark::kMillisecond);
BENCHMARK(clean_page_lines)->ArgName("vertical")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(build_page_words)->Unit(benchmark::kMillisecond);

}
