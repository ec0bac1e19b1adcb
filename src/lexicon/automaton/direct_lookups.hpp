#pragma once

#include "lexicon/automaton/node_array.hpp"

#include <string>
#include <string_view>
#include <vector>

// Lookups that follow the bytes of a word straight through the automaton, without the walk that rules need.
namespace DictionaryQuery {

bool findFast(const NodeArray& nodes, std::string_view word);

// A '|' in the word stands for 'l' or 'I'.
bool findPlain(const NodeArray& nodes, std::string_view word);

// The small form of a word in capitals, in which a '|' is an 'i'; at the start it stands for 'l' or 'I'.
bool findLowered(const NodeArray& nodes, std::string_view word);

// The spellings under which the lexicon holds the word, when a '|' may stand for 'l' or 'I'
// and, in the second function, capitals for small letters.
std::vector<std::string> findForms(const NodeArray& nodes, std::string_view word);
std::vector<std::string> findFormsCapitalized(const NodeArray& nodes, std::string_view word);

// The words that at most `max_distance` bytes put in, left out or replaced make of this one, in the order of their bytes.
// A stored word that ends where the text does hides its continuations.
std::vector<std::string> findMaxDistance(const NodeArray& nodes, std::string_view word, int max_distance);

}
