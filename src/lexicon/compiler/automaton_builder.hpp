#pragma once

#include "lexicon/compiler/builder_states.hpp"

#include <cstdint>
#include <string_view>
#include <vector>

namespace lexicon {

struct SourceWord
{
	std::string_view text;
	std::uint16_t leaf = 0; // 0 in a lexicon without leaves

	auto operator<=>(const SourceWord&) const = default;
};

// Builds the smallest automaton of a list of words, word by word in ascending order. The states that the last word went
// through are open; those that no later word can change are finished.
class AutomatonBuilder
{
public:
	AutomatonBuilder() : path_(1) {}

	// A word out of order is taken as long as it changes no finished state. Throws for others, for repeated and for empty ones.
	void add(const SourceWord& word);

	struct Automaton
	{
		BuilderStates states;
		StateNumber root = BuilderStates::final_state;
	};
	Automaton finish();

private:
	struct OpenState
	{
		std::size_t first = 0;   // of its transitions in open_, where those of the next state follow
		std::size_t current = 0; // the one that the last word took
	};

	std::size_t find_common_prefix(const SourceWord& word) const;
	void close_states_after(std::size_t depth);

	BuilderStates states_;
	std::vector<OpenState> path_; // from the root on
	std::vector<BuilderTransition> open_;
};

}
