#pragma once

#include "lexicon/automaton/leaves.hpp"
#include "lexicon/automaton/node_array.hpp"
#include "lexicon/automaton/regexps.hpp"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace DictionaryQuery {

// What a compiled lexicon holds after its rules. The file doesn't say whether it has leaves.
class DictionaryData
{
public:
	DictionaryData(lexicon::BodyReader& body, bool with_leaves);

	const NodeArray& nodes() const { return *nodes_; }
	const DictionaryLeavesData* leaves() const { return leaves_ ? &*leaves_ : nullptr; }

	// The first expression that matches the whole text; null when none does.
	const RegexpRecord* matchRegExp(std::string_view text) const;

	// Every word on a line of its own; with leaves once for each, after the header of the leaf.
	std::string uncompile() const;

private:
	std::vector<RegexpRecord> regexps_;
	std::optional<DictionaryLeavesData> leaves_;
	std::optional<NodeArray> nodes_;
};

}
