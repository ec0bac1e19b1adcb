#pragma once

#include "lexicon/automaton/dictionary_data.hpp"
#include "lexicon/automaton/walk.hpp"
#include "lexicon/rule_list.hpp"

#include <cstdint>
#include <string>
#include <string_view>

namespace DictionaryQuery {

// A loaded lexicon. Its walks offer what the automaton holds, and what the rules make of it.
class DictionaryRules
{
public:
	static constexpr std::uint32_t no_identifier = 0xFFFFFFFF;

	DictionaryRules(lexicon::BodyReader body, bool with_leaves, std::uint32_t identifier_ = no_identifier);

	const std::uint32_t identifier;
	const RuleList rules;
	const DictionaryData data;

	// The ways in which the first character of the text goes on from the position, rule after rule.
	void visitTransitions(const Position& position, std::string_view text, TransitionVisitor& visitor) const;

	// Every character that a text may hold next.
	void visitAllTransitions(const Position& position, TransitionVisitor& visitor) const;
	void visitAllTransitionsWithoutRules(const Position& position, TransitionVisitor& visitor) const;

	std::string uncompile() const; // a source file that makes this lexicon
};

}
