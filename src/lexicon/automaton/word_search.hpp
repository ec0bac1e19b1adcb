#pragma once

#include "lexicon/rules_facade.hpp"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Queries that go by the rules of the lexicon. A text of more than 1,024 characters is not found.
namespace DictionaryQuery {

enum class Match : std::uint32_t
{
	none,
	plain,
	compound, // a compound word was tried on the way
	affix,    // a prefix or an affix was
};

Match wordExists(const DictionaryRules& dictionary, std::string_view word);

// The stored spellings that the word can stand for; only the word itself when it is stored as written.
struct Forms
{
	std::vector<std::string> forms;
	Match match = Match::none;
};
Forms findAllForms(const DictionaryRules& dictionary, std::string_view word);

// The characters that can come after the prefix, each once, in their order. Takes no more than the first `limit` it meets.
std::u16string findFollowingCharacters(const DictionaryRules& dictionary, std::string_view prefix, std::size_t limit);

// The leaves of the first stored word that the rules find, and their number for all that they find.
// In a lexicon without leaves the second counts the characters with which a longer word ends.
std::vector<std::uint32_t> findLeaves(const DictionaryRules& dictionary, std::string_view word);
std::uint32_t countLeaves(const DictionaryRules& dictionary, std::string_view word);

// The ways in which a character goes on from a position, with the character that the lexicon holds there.
struct NextNode
{
	Position position;
	char16_t label;
};
std::vector<NextNode> findNextNodes(const DictionaryRules& dictionary, const Position& from, char16_t character);

}
