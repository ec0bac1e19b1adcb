#pragma once

#include "lexicon/compiler/automaton_builder.hpp"
#include "lexicon/compiler/input_files.hpp"
#include "lexicon/compiler/source_reader.hpp"

#include <string>
#include <vector>

namespace lexicon {

// The sections of a compiled lexicon, in their order. The last one is only for a lexicon with leaves, and so are the attributes.
void append_rules(std::string& body, const std::vector<std::string>& rules);
void append_regexps(std::string& body, const std::vector<RegexpEntry>& entries);
void append_attributes(std::string& body, const AttributeTable& attributes);
void append_automaton(std::string& body, const AutomatonBuilder::Automaton& automaton);
void append_leaves(std::string& body, const std::vector<Leaf>& leaves);

}
