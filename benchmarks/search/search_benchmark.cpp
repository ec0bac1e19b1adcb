#include "tests/search/pair_model.hpp"
#include "tests/search/readings.hpp"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <string>

namespace {

void make_and_release_handle(benchmark::State& state)
{
	common::RefCountedPool<ocr::WFSTNode, std::int32_t> pool;
	for (auto _ : state)
		benchmark::DoNotOptimize(pool.make_handle(1, 1));
}
BENCHMARK(make_and_release_handle);

// Cheap, so that the search itself is measured.
double weigh_pair(char16_t previous, char16_t next)
{
	return 0.2 + 0.3 * static_cast<double>((previous * 31U + next * 17U) % 1000U) / 1000.0;
}

void decode_line(benchmark::State& state)
{
	std::mt19937 random(1);
	ocr::BasicOCRResult text;
	const auto draw = [&] { return static_cast<char16_t>(std::uniform_int_distribution<int>(u'一', u'一' + 999)(random)); };
	std::u16string right_text(static_cast<std::size_t>(state.range(0)), u'\0');
	std::generate(right_text.begin(), right_text.end(), draw);
	const std::int32_t line = readings::add_ambiguous_line(text, right_text, static_cast<int>(state.range(1)), random, draw);
	readings::Models models;
	for (std::int64_t i = 0; i < state.range(2); ++i)
		models.push_back(make_pair_model(weigh_pair));
	const readings::Models step1(models.begin(), models.begin() + 1);
	const readings::Models step2(models.begin() + 1, models.end());

	for (auto _ : state)
		benchmark::DoNotOptimize(readings::decode(text, line, step1, step2));
}
BENCHMARK(decode_line)
	->ArgNames({"length", "readings", "models"})
	->Unit(benchmark::kMicrosecond)
	->Args({30, 5, 1})
	->Args({30, 5, 4})
	->Args({60, 5, 4})
	->Args({120, 5, 4})
	->Args({30, 10, 4});

}
