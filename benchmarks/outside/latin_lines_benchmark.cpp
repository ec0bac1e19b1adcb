#include "tests/support/latin_lines.hpp"

#include "tests/support/text_page.hpp"

#include <benchmark/benchmark.h>

namespace {

const std::filesystem::path data = std::filesystem::path(ASIAN_OCR_DATA) / "ja";

common::BasicImage print_line(const std::u16string& text)
{
	test_support::TextPage page(2000, 150);
	page.write({text}, {50, 50}, {.font = "Carlito"});
	return page.make_bitonal();
}

void read_line(benchmark::State& state, const std::u16string& text)
{
	const test_support::LatinLines library(data / "latin.ocr", data / "eng.qlex");
	const common::BasicImage image = print_line(text);
	std::size_t nb_letters = library.read(image).letters.size(); // which starts an engine
	for (auto _ : state)
		nb_letters += library.read(image).letters.size();
	state.SetItemsProcessed(static_cast<std::int64_t>(nb_letters));
}
BENCHMARK_CAPTURE(read_line, prose, u"The box office opens at 10 o'clock, and closes when the last visitor has left");
BENCHMARK_CAPTURE(read_line, word, u"Windows");

void load_and_start(benchmark::State& state)
{
	const common::BasicImage image = print_line(u"Windows");
	for (auto _ : state)
		test_support::LatinLines(data / "latin.ocr").read(image);
}
BENCHMARK(load_and_start)->Unit(benchmark::kMillisecond);

}
