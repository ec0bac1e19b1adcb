#pragma once

#include "lexicon/rules_facade.hpp"

#include <algorithm>
#include <string_view>

namespace DictionaryQuery {

// What a search does on the way through a text. Each overrides what it needs.
struct TextSearch
{
	static constexpr bool ends_with_first_hit = true; // else only the last character's other readings are left out

	void follow(const Transition& /*transition*/, Position& /*target*/) {}
	void leave(const Transition& /*transition*/) {}
	// bool arrive(const Position& target): the text is used up. True for a hit.
};

// Matches a text, a visitor for each of its characters.
template <class Search>
class TextVisitor final : public TransitionVisitor
{
public:
	TextVisitor(const DictionaryRules& dictionary, std::string_view text, Search& search) :
		dictionary_(dictionary), text_(text), search_(search)
	{}

	bool isFinished() const override { return found_; }

	void visit(const Transition& transition) override
	{
		const std::string_view rest = text_.substr(transition.input.length);
		Position target = transition.target;
		search_.follow(transition, target);
		if (rest.empty()) {
			found_ = search_.arrive(target) || found_;
		} else if (!found_) {
			TextVisitor next(dictionary_, rest, search_);
			dictionary_.visitTransitions(target, rest, next);
			found_ = next.found_ && Search::ends_with_first_hit;
		}
		search_.leave(transition);
	}

private:
	const DictionaryRules& dictionary_;
	std::string_view text_;
	Search& search_;
	bool found_ = false;
};

// Each character takes some calls on the stack, so very long texts are not found. True after a hit.
template <class Search>
bool search_text(const DictionaryRules& dictionary, std::string_view text, Search& search)
{
	constexpr std::ptrdiff_t max_characters = 1024;
	if (std::count_if(text.begin(), text.end(), [](char byte) { return (byte & 0xC0) != 0x80; }) > max_characters)
		return false;
	Position root;
	root.set_root();
	TextVisitor<Search> visitor(dictionary, text, search);
	dictionary.visitTransitions(root, text, visitor);
	return visitor.isFinished();
}

}
