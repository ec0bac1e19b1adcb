#include "sample_engine/bigram_tables.hpp"

#include "foundation/text/utf8.hpp"
#include "foundation/util/paths.hpp"
#include "sample_engine/hash_tables.hpp"
#include "sample_engine/help_texts.hpp"
#include "sample_engine/made_files.hpp"
#include "serialization/model_file_writer.hpp"

#include <algorithm>
#include <cstdint>
#include <iostream>
#include <map>

namespace sample {

namespace {

using Pair = std::pair<char16_t, char16_t>;

// As the tables are asked for it
std::u16string to_table_form(std::u16string text, bool skip_spaces)
{
	constexpr char16_t beyond_one_unit = u'\uFFFD';
	std::erase_if(text, [&](char16_t character) { return character == beyond_one_unit || (character == u' ' && skip_spaces); });
	for (char16_t& character : text)
		character = ocr::Bigrams::make_key(character, character).first;
	return text;
}

template <class Key>
std::int64_t sum_counts(const std::map<Key, std::int64_t>& counts)
{
	std::int64_t sum = 0;
	for (const auto& [key, count] : counts)
		sum += count;
	return sum;
}

float divide(std::int64_t part, std::int64_t whole)
{
	return static_cast<float>(static_cast<double>(part) / static_cast<double>(whole));
}

void write_texts(const std::filesystem::path& path, const std::vector<std::u16string>& paragraphs)
{
	common::create_directories(path.parent_path());
	std::string lines;
	for (const std::u16string& paragraph : paragraphs)
		lines += common::encode_utf8(paragraph) + '\n';
	write_file(path, lines);
}

void make_bigram_table_of(const Language& language, const std::filesystem::path& data)
{
	std::cerr << "Bigrams: " << language.folder << std::endl;
	const HelpTexts texts = read_help_texts(language, data / "help_packages");
	write_texts(data / "texts" / (std::string(language.folder) + ".txt"), texts.kept_out);
	ocr::Bigrams table = count_bigrams(texts.counted, language.tag != common::LanguageTag::KOREAN);
	common::write_ressource_file(data / language.folder / "bigrams.xml", table);
	common::write_ressource_file(data / language.folder / "bigrams.bin", table);
}

}

ocr::Bigrams count_bigrams(const std::vector<std::u16string>& paragraphs, bool skip_spaces)
{
	std::map<char16_t, std::int64_t> characters;
	std::map<Pair, std::int64_t> pairs;
	for (const std::u16string& paragraph : paragraphs) {
		const std::u16string text = to_table_form(paragraph, skip_spaces);
		for (std::size_t i = 0; i < text.size(); ++i) {
			++characters[text[i]];
			if (i > 0 && text[i - 1] != u' ' && text[i] != u' ')
				++pairs[{text[i - 1], text[i]}];
		}
	}

	const std::int64_t nb_characters = sum_counts(characters);
	std::vector<std::pair<char16_t, float>> monograms;
	monograms.reserve(characters.size());
	for (const auto& [character, count] : characters)
		monograms.emplace_back(character, divide(count, nb_characters));
	// How often the second character follows the first one: joint frequencies would all be next to 0.
	std::vector<std::pair<Pair, float>> bigrams;
	double sum = 0.0;
	for (const auto& [pair, count] : pairs) {
		bigrams.emplace_back(pair, divide(count, characters[pair.first]));
		sum += bigrams.back().second;
	}

	ocr::Bigrams table;
	table.averageProba = static_cast<float>(sum / static_cast<double>(std::max<std::size_t>(bigrams.size(), 1)));
	table.minimumRelativeProbability_ = 0.00001F;
	table.totalNbBigrams_ = sum_counts(pairs);
	table.skipSpaces_ = skip_spaces;
	table.monogramsMap_ = make_hash_table(std::move(monograms));
	table.bigramsMap_ = make_hash_table(std::move(bigrams));
	return table;
}

void make_bigram_tables(const std::filesystem::path& data)
{
	for (const Language& language : languages)
		make_if_changed(
			data / language.folder / "bigrams_made_from.txt", ASIAN_OCR_MAKER_SOURCES, [&] { make_bigram_table_of(language, data); });
}

}
