#include "results/basic_ocr_result.hpp"

#include <benchmark/benchmark.h>

#include <malloc.h>

#include <limits>

namespace {

// The process keeps its memory between two rounds: a new page of it costs more than all that is written there.
const bool keeps_memory = mallopt(M_MMAP_MAX, 0) == 1 && mallopt(M_TRIM_THRESHOLD, std::numeric_limits<int>::max()) == 1;

constexpr std::int32_t nb_lines = 1000;
constexpr std::int32_t nb_words_per_line = 20;
constexpr std::int32_t nb_blobs_per_word = 5; // 100,000 in all

std::int32_t add_word(ocr::BasicOCRResult& page, std::int32_t next_word)
{
	ocr::BasicWord word{.next_word = next_word};
	for (std::int32_t i = 0; i < nb_blobs_per_word; ++i)
		word.first_blob = page.blobs.add({.next_blob = word.first_blob, .original_blob = word.first_blob, .value = u"字"});
	return page.words.add(word);
}

void fill(ocr::BasicOCRResult& page)
{
	ocr::BasicZone zone;
	for (std::int32_t i = 0; i < nb_lines; ++i) {
		ocr::BasicLine line{.next_line = zone.first_line};
		for (std::int32_t j = 0; j < nb_words_per_line; ++j)
			line.first_word = add_word(page, line.first_word);
		zone.first_line = page.lines.add(std::move(line));
	}
	page.first_zone = page.zones.add(std::move(zone));
}

void add_blobs(benchmark::State& state)
{
	for (auto _ : state) {
		ocr::BasicOCRResult page;
		fill(page);
		benchmark::DoNotOptimize(page);
	}
}
BENCHMARK(add_blobs)->Unit(benchmark::kMillisecond);

void copy_result(benchmark::State& state)
{
	ocr::BasicOCRResult page;
	fill(page);
	page.set_zone_coordinates(page.first_zone, {10, 10, 0, 0});
	const ocr::OCRResult& source = page;
	for (auto _ : state) {
		const ocr::BasicOCRResult copy(source);
		benchmark::DoNotOptimize(copy);
	}
}
BENCHMARK(copy_result)->Unit(benchmark::kMillisecond);

}
