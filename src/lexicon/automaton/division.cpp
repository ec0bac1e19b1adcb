#include "lexicon/automaton/division.hpp"

#include "lexicon/automaton/word_search.hpp"

namespace DictionaryQuery {

namespace {

using Ends = std::vector<std::size_t>; // where the words that begin at one byte end, in order

// Only the first word may be put together by a rule.
Ends find_word_ends(const DictionaryRules& dictionary, std::string_view text, std::size_t start)
{
	Ends ends;
	for (std::size_t end = start + 1; end <= text.size(); ++end) {
		if (start == 0 && end == text.size())
			break; // the whole text is no division
		const Match match = wordExists(dictionary, text.substr(start, end - start));
		if (match == Match::plain || (start == 0 && match != Match::none))
			ends.push_back(end);
	}
	return ends;
}

// For each byte at which a word can begin. Words after which the rest of the text can't be divided are left out.
std::vector<Ends> find_words(const DictionaryRules& dictionary, std::string_view text)
{
	std::vector<Ends> words(text.size());
	std::vector<bool> reached(text.size() + 1);
	reached[0] = true;
	for (std::size_t start = 0; start < text.size(); ++start) {
		if (!reached[start])
			continue;
		words[start] = find_word_ends(dictionary, text, start);
		for (const std::size_t end : words[start])
			reached[end] = true;
	}
	for (std::size_t start = text.size(); start-- > 0;)
		std::erase_if(words[start], [&](std::size_t end) { return end < text.size() && words[end].empty(); });
	return words;
}

}

std::vector<std::string> divideText(const DictionaryRules& dictionary, std::string_view text)
{
	struct Word
	{
		std::size_t start;
		std::size_t nb_tried; // of its ends
	};
	std::vector<std::string> divisions;
	if (text.size() < 2)
		return divisions;
	const std::vector<Ends> words = find_words(dictionary, text);
	std::vector<Word> division = {{0, 0}};
	while (!division.empty()) {
		Word& last = division.back();
		const Ends& ends = words[last.start];
		if (last.nb_tried == ends.size()) {
			division.pop_back();
			continue;
		}
		const std::size_t end = ends[last.nb_tried++];
		if (end < text.size()) {
			division.push_back({end, 0});
			continue;
		}
		std::string joined(text);
		for (auto word = division.rbegin(); word + 1 != division.rend(); ++word)
			joined.insert(word->start, 1, ' ');
		divisions.push_back(std::move(joined));
	}
	return divisions;
}

}
