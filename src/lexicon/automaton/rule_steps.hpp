#pragma once

#include "lexicon/automaton/walk.hpp"
#include "lexicon/rule_list.hpp"

#include <optional>
#include <string_view>

namespace DictionaryQuery {

class DictionaryRules;

// The transitions that each rule allows from one position.
class RuleSteps
{
public:
	RuleSteps(const DictionaryRules& dictionary, const Position& position, TransitionVisitor& visitor) :
		dictionary_(dictionary), position_(position), visitor_(visitor)
	{}

	// Those that take `next`, the first character of the text.
	void follow(Rule rule, const lexicon::Character& next, std::string_view text) const;

	// All of them.
	void list(Rule rule) const;

private:
	void follow_as_written(const Position& position, const lexicon::Character& next) const;
	void follow_capital(const lexicon::Character& next) const;
	void follow_unaccented(const lexicon::Character& next) const;
	void follow_bar(const lexicon::Character& next) const;
	void follow_affix(const lexicon::Character& next) const;
	void list_affixes() const;

	void offer_as_written(const Position& position, const lexicon::Character& label, const AutomatonNode& node) const;
	void offer_capital(const lexicon::Character& label, const AutomatonNode& node) const;
	void offer_unaccented(const lexicon::Character& label, const AutomatonNode& node) const;
	void offer_bar(const lexicon::Character& label, const AutomatonNode& node) const;
	void offer(const AutomatonNode& node, const lexicon::Character& input, const lexicon::Character& label, std::uint32_t state) const;

	const NodeArray& nodes() const;
	std::uint32_t capital_state() const;
	bool follows_restart() const;
	std::optional<Position> restart_after_hyphen(Position::State restart) const;
	std::optional<Position> restart_compound() const;

	const DictionaryRules& dictionary_;
	const Position& position_;
	TransitionVisitor& visitor_;
};

}
