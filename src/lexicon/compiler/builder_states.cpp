#include "lexicon/compiler/builder_states.hpp"

#include <algorithm>

namespace lexicon {

namespace {

std::size_t hash(std::span<const BuilderTransition> transitions)
{
	std::uint64_t sum = 0;
	for (const BuilderTransition& transition : transitions) {
		const std::uint64_t marks = (transition.label.is_byte ? 2U : 0U) | (transition.word_end ? 1U : 0U);
		sum = (sum ^ (std::uint64_t{transition.target} << 18 | marks << 16 | transition.label.value)) * 0x9E3779B97F4A7C15U;
		sum ^= sum >> 32;
	}
	return sum;
}

}

BuilderStates::BuilderStates() : first_transition_{0, 0}, register_(1 << 12) {}

std::span<const BuilderTransition> BuilderStates::transitions(StateNumber state) const
{
	const std::size_t first = first_transition_[state];
	return std::span(transitions_).subspan(first, first_transition_[state + 1] - first);
}

StateNumber BuilderStates::add(std::span<const BuilderTransition> transitions)
{
	if (transitions.empty())
		return final_state;
	if (size() * 2 > register_.size())
		grow_register();
	StateNumber& slot = register_[find_slot(transitions)];
	if (slot == final_state) {
		slot = static_cast<StateNumber>(size());
		transitions_.insert(transitions_.end(), transitions.begin(), transitions.end());
		first_transition_.push_back(transitions_.size());
	}
	return slot;
}

// The slot of the equal state, or the empty one where it belongs.
std::size_t BuilderStates::find_slot(std::span<const BuilderTransition> transitions) const
{
	const std::size_t mask = register_.size() - 1;
	std::size_t slot = hash(transitions) & mask;
	while (register_[slot] != final_state && !std::ranges::equal(this->transitions(register_[slot]), transitions))
		slot = (slot + 1) & mask;
	return slot;
}

void BuilderStates::grow_register()
{
	register_.assign(register_.size() * 2, final_state);
	for (StateNumber state = 1; state < size(); ++state)
		register_[find_slot(transitions(state))] = state;
}

}
