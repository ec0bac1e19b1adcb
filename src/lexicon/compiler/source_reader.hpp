#pragma once

#include "lexicon/automaton/attributes.hpp"
#include "lexicon/compiler/automaton_builder.hpp"

#include <string>
#include <string_view>
#include <vector>

namespace lexicon {

// The number of its value for each attribute; -1 for one that is not set yet.
using Leaf = std::vector<int>;

struct SourceWords
{
	std::vector<std::string> rules;
	std::vector<SourceWord> words; // they refer to the text of the source
	std::vector<Leaf> leaves;
};

std::string_view without_byte_order_mark(std::string_view text);

// The rules and words of a source file, in its order. Both functions first take away from the text what is no part of a line.
SourceWords read_source(std::string& text);

// The same for a source that groups its words under header lines, a group for each leaf.
SourceWords read_source_with_leaves(std::string& text, const AttributeTable& attributes);

}
