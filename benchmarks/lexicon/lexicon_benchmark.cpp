#include "lexicon/automaton/direct_lookups.hpp"
#include "lexicon/automaton/word_search.hpp"
#include "lexicon/compile.hpp"
#include "lexicon/rules_facade.hpp"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cctype>
#include <fstream>
#include <random>
#include <string>
#include <vector>

#include <zlib.h>

namespace {

using DictionaryQuery::DictionaryRules;

constexpr const char* word_list = "/usr/share/dict/american-english-large";

const std::string& compiled_body()
{
	static const std::string body = lexicon::compile_body({word_list});
	return body;
}

std::vector<std::string> shuffled_words()
{
	std::vector<std::string> words;
	std::ifstream lines(word_list);
	for (std::string word; std::getline(lines, word);)
		words.push_back(word);
	std::shuffle(words.begin(), words.end(), std::mt19937(1));
	return words;
}

// The list as it is, with the rule that capitals may stand for small letters.
const DictionaryRules& dictionary_with_capitals()
{
	static const std::string rule("\1\0\0\0capitalize ", 15);
	static const std::string body = rule + compiled_body().substr(4);
	static const DictionaryRules dictionary(lexicon::BodyReader(body), false);
	return dictionary;
}

template <class LookUp>
void look_up_words(benchmark::State& state, const std::vector<std::string>& words, const LookUp& look_up)
{
	std::size_t i = 0;
	for (auto _ : state) {
		benchmark::DoNotOptimize(look_up(words[i]));
		i = i + 1 < words.size() ? i + 1 : 0;
	}
}

void compile(benchmark::State& state)
{
	for (auto _ : state)
		benchmark::DoNotOptimize(lexicon::compile_body({word_list}));
}
BENCHMARK(compile)->Unit(benchmark::kMillisecond);

void compress_body(benchmark::State& state)
{
	const std::string& body = compiled_body();
	std::string stream(compressBound(body.size()), '\0');
	for (auto _ : state) {
		uLongf size = stream.size();
		benchmark::DoNotOptimize(
			compress(reinterpret_cast<Bytef*>(stream.data()), &size, reinterpret_cast<const Bytef*>(body.data()), body.size()));
	}
}
BENCHMARK(compress_body)->Unit(benchmark::kMillisecond);

void load(benchmark::State& state)
{
	const std::string& body = compiled_body();
	for (auto _ : state)
		benchmark::DoNotOptimize(DictionaryRules(lexicon::BodyReader(body), false).identifier);
}
BENCHMARK(load)->Unit(benchmark::kMillisecond);

void uncompile(benchmark::State& state)
{
	const DictionaryRules& dictionary = dictionary_with_capitals();
	for (auto _ : state)
		benchmark::DoNotOptimize(dictionary.uncompile());
}
BENCHMARK(uncompile)->Unit(benchmark::kMillisecond);

void find_fast(benchmark::State& state)
{
	const DictionaryQuery::NodeArray& nodes = dictionary_with_capitals().data.nodes();
	look_up_words(state, shuffled_words(), [&](const std::string& word) { return findFast(nodes, word); });
}
BENCHMARK(find_fast);

void find_by_rules(benchmark::State& state)
{
	const DictionaryRules& dictionary = dictionary_with_capitals();
	look_up_words(state, shuffled_words(), [&](const std::string& word) { return wordExists(dictionary, word); });
}
BENCHMARK(find_by_rules);

void find_capitals_by_rules(benchmark::State& state)
{
	const DictionaryRules& dictionary = dictionary_with_capitals();
	std::vector<std::string> words = shuffled_words();
	for (std::string& word : words)
		std::transform(
			word.begin(), word.end(), word.begin(), [](unsigned char letter) { return static_cast<char>(std::toupper(letter)); });
	look_up_words(state, words, [&](const std::string& word) { return wordExists(dictionary, word); });
}
BENCHMARK(find_capitals_by_rules);

void find_near_words(benchmark::State& state)
{
	const DictionaryQuery::NodeArray& nodes = dictionary_with_capitals().data.nodes();
	const int distance = static_cast<int>(state.range(0));
	look_up_words(state, shuffled_words(), [&](const std::string& word) { return findMaxDistance(nodes, word, distance).size(); });
}
BENCHMARK(find_near_words)->Arg(1)->Arg(2)->Unit(benchmark::kMicrosecond);

}
