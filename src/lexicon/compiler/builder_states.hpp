#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace lexicon {

// What a word holds at one place: a byte, or, at the end of a word that has one, the number of its leaf.
// Leaves come before all bytes.
struct Label
{
	bool is_byte = false;
	std::uint16_t value = 0;

	auto operator<=>(const Label&) const = default;
};

using StateNumber = std::uint32_t;

struct BuilderTransition
{
	Label label;
	bool word_end = false;
	StateNumber target = 0;

	bool operator==(const BuilderTransition&) const = default;
};

// The finished states of an automaton under construction. States with equal transitions are one state.
class BuilderStates
{
public:
	static constexpr StateNumber final_state = 0; // without transitions

	BuilderStates();

	StateNumber add(std::span<const BuilderTransition> transitions); // a new state, or an equal one
	std::span<const BuilderTransition> transitions(StateNumber state) const;
	std::size_t size() const { return first_transition_.size() - 1; }

private:
	std::size_t find_slot(std::span<const BuilderTransition> transitions) const;
	void grow_register();

	std::vector<BuilderTransition> transitions_;
	std::vector<std::size_t> first_transition_; // of each state, and the end
	std::vector<StateNumber> register_;         // a hash table with open addressing; final_state marks an empty slot
};

}
