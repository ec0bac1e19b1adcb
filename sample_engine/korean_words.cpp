#include "sample_engine/korean_words.hpp"

#include "decision/korean_lexicon.hpp"
#include "foundation/text/utf8.hpp"
#include "foundation/util/paths.hpp"
#include "foundation/util/text_error.hpp"
#include "sample_engine/hash_tables.hpp"
#include "sample_engine/made_files.hpp"
#include "serialization/file_buffer.hpp"
#include "serialization/model_file_writer.hpp"

#include <algorithm>
#include <functional>
#include <optional>
#include <set>

namespace sample {

namespace {

constexpr const char* dictionary_file = "/usr/share/hunspell/ko.dic";                         // of hunspell-ko
constexpr const char* tesseract_data = "/usr/share/tesseract-ocr/5/tessdata/kor.traineddata"; // of tesseract-ocr-kor

// The three places of a syllable, in the order in which Unicode numbers syllables.
struct Letters
{
	char16_t first;
	int count;

	std::optional<int> find(std::u16string_view text, std::size_t position) const
	{
		const int index = position < text.size() ? text[position] - first : -1;
		return index >= 0 && index < count ? std::optional(index) : std::nullopt;
	}
};
constexpr Letters initials = {0x1100, 19};
constexpr Letters vowels = {0x1161, 21};
constexpr Letters finals = {0x11A8, 27};

bool is_syllable(char16_t character)
{
	return character >= 0xAC00 && character <= 0xD7A3;
}

std::u16string compose_syllables(std::u16string_view letters)
{
	std::u16string text;
	for (std::size_t i = 0; i < letters.size(); ++i) {
		const std::optional<int> initial = initials.find(letters, i);
		const std::optional<int> vowel = vowels.find(letters, i + 1);
		if (!initial || !vowel) {
			text += letters[i];
			continue;
		}
		const std::optional<int> final_letter = finals.find(letters, i + 2);
		const int number = (*initial * vowels.count + *vowel) * (finals.count + 1) + (final_letter ? *final_letter + 1 : 0);
		text += static_cast<char16_t>(0xAC00 + number);
		i += final_letter ? 2 : 1;
	}
	return text;
}

}

std::vector<std::u16string> read_korean_words(std::string_view dictionary)
{
	std::set<std::u16string> words;
	dictionary.remove_prefix(std::min(dictionary.find('\n'), dictionary.size())); // the number of words
	while (!dictionary.empty()) {
		dictionary.remove_prefix(1);
		const std::string_view line = dictionary.substr(0, dictionary.find('\n'));
		const std::u16string word = compose_syllables(common::decode_utf8(line.substr(0, line.find('/'))));
		if (!word.empty() && std::all_of(word.begin(), word.end(), is_syllable))
			words.insert(word);
		dictionary.remove_prefix(line.size());
	}
	return {words.begin(), words.end()};
}

std::vector<std::u16string> read_frequent_korean_words(const std::filesystem::path& unpacked)
{
	common::create_directories(unpacked);
	const std::string extract = "combine_tessdata -e " + std::string(tesseract_data) + " ko.lstm-unicharset ko.lstm-word-dawg";
	if (!run_command(unpacked, "(" + extract + " && dawg2wordlist ko.lstm-unicharset ko.lstm-word-dawg words) > log 2>&1"))
		throw common::TextError("could not unpack the words of " + std::string(tesseract_data));
	const common::FileReadBuffer words(unpacked / "words");
	std::filesystem::remove_all(unpacked);
	return read_korean_words("\n" + std::string(words.contents())); // their number isn't there
}

void make_korean_words(const std::filesystem::path& data)
{
	const std::filesystem::path folder = data / "ko";
	ocr::Lexicon list;
	list.words = read_korean_words(common::FileReadBuffer(dictionary_file).contents());
	list.nb_buckets = sort_into_buckets(list.words, std::identity());
	common::create_directories(folder);
	common::write_ressource_file(folder / "korean_words.bin", list);
}

}
