#include "tests/search/pair_model.hpp"
#include "tests/search/readings.hpp"

#include <benchmark/benchmark.h>

#include <random>
#include <span>
#include <vector>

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

// The first model bounds the search, as the main engine has it.
void decode_line(benchmark::State& state)
{
	std::mt19937 random(1);
	ocr::BasicOCRResult text;
	const std::int32_t line =
		readings::add_ambiguous_line(text, static_cast<std::size_t>(state.range(0)), static_cast<int>(state.range(1)), random);
	std::vector<std::shared_ptr<ocr::LanguageModel>> models;
	for (std::int64_t i = 0; i < state.range(2); ++i)
		models.push_back(make_pair_model(weigh_pair));
	const std::span all_models(models);

	for (auto _ : state) {
		const ocr::ComposedGraphs graphs =
			compose_with_language_models(std::make_shared<ocr::DecisionGraph>(line, text), all_models.first(1), all_models.subspan(1));
		const ocr::SimpleDistanceToEndMap distances(*graphs.step1_graph);
		const ocr::MappedDistanceToEnd estimate(distances, graphs.map);
		const ocr::ShortestPathResult search = compute_shortest_path(*graphs.full_graph, estimate, nullptr);
		benchmark::DoNotOptimize(search.get_best_weight());
	}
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
