#include "serialization/binary_reader.hpp"
#include "serialization/binary_writer.hpp"
#include "serialization/loader_registry.hpp"
#include "serialization/static_hash_map.hpp"
#include "serialization/xml_reader.hpp"
#include "serialization/xml_writer.hpp"

#include <benchmark/benchmark.h>

#include <vector>

namespace {

const common::LoaderRegistry no_classes;

template <class Writer, class Value>
std::string write(Value value)
{
	Writer writer(no_classes);
	writer("value", value);
	return writer.text;
}

template <class Reader, class Value>
void read(benchmark::State& state, const std::string& file)
{
	for (auto _ : state) {
		Reader reader(file, no_classes);
		Value value;
		reader("value", value);
		benchmark::DoNotOptimize(value);
	}
	state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(file.size()));
}

std::vector<double> make_numbers()
{
	std::vector<double> numbers(200'000);
	for (std::size_t i = 0; i < numbers.size(); ++i)
		numbers[i] = static_cast<double>(i * 7919 % 100'003) / 1000.0;
	return numbers;
}

// One value at a time, as the fields of an object are read.
struct Record
{
	double a = 0.0;
	double b = 0.0;
	double c = 0.0;
	double d = 0.0;
};

void fields(common::Archive& archive, Record& record)
{
	archive("a", record.a);
	archive("b", record.b);
	archive("c", record.c);
	archive("d", record.d);
}

void binary_doubles(benchmark::State& state)
{
	read<common::VexaSerializeReaderBinary, std::vector<double>>(state, write<common::BinaryWriter>(make_numbers()));
}

void binary_records_of_doubles(benchmark::State& state)
{
	read<common::VexaSerializeReaderBinary, std::vector<Record>>(state, write<common::BinaryWriter>(std::vector<Record>(50'000)));
}

using Bigrams = common::StaticHashMap<std::pair<char16_t, char16_t>, float>;

void binary_bigram_table(benchmark::State& state)
{
	Bigrams table;
	table.sizePointersArray_ = 100'003;
	for (std::int32_t i = 0; i < table.sizePointersArray_; ++i)
		table.values.push_back({{static_cast<char16_t>(i), static_cast<char16_t>(i >> 16)}, 0.5F});
	read<common::VexaSerializeReaderBinary, Bigrams>(state, write<common::BinaryWriter>(table));
}

template <class Number>
void xml_leaves(benchmark::State& state)
{
	const std::vector<double> numbers = make_numbers();
	read<common::VexaSerializeReaderXml, std::vector<Number>>(
		state, write<common::XmlWriter>(std::vector<Number>(numbers.begin(), numbers.end())));
	state.SetItemsProcessed(state.iterations() * static_cast<std::int64_t>(numbers.size()));
}

void fill_registry(benchmark::State& state)
{
	for (auto _ : state)
		benchmark::DoNotOptimize(common::make_loader_registry());
}

BENCHMARK(binary_doubles);
BENCHMARK(binary_records_of_doubles);
BENCHMARK(binary_bigram_table);
BENCHMARK(xml_leaves<double>);
BENCHMARK(xml_leaves<std::int32_t>);
BENCHMARK(fill_registry);

}
