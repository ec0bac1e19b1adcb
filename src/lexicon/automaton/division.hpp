#pragma once

#include "lexicon/rules_facade.hpp"

#include <string>
#include <string_view>
#include <vector>

namespace DictionaryQuery {

// Every way to cut the text into two or more words, with spaces between them: first words from the shortest to the longest,
// and so on for the words after it. Their number can grow exponentially with the text.
std::vector<std::string> divideText(const DictionaryRules& dictionary, std::string_view text);

}
