#pragma once

#include "lexicon/automaton/attributes.hpp"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace lexicon {

// The content of a file that the caller names; throws a text that names it when it can't be read.
std::string read_input_file(const char* path);

// "#gender: masculine, feminine" on each line; text without a '#' may stand between them.
// Every byte of `line_ends` ends an attribute.
AttributeTable parse_attributes(std::string_view text, std::string_view line_ends);

// A text that matches the pattern gets the result and the id.
struct RegexpEntry
{
	std::string pattern;
	std::string result;
	std::uint8_t id = 0;
};

// "pattern result id" on each line; only the pattern may hold spaces.
std::vector<RegexpEntry> parse_regexps(std::string text);

// The text without its last line when a zero byte cuts that off, and without all that follows.
std::string_view up_to_zero_byte(std::string_view text);

}
