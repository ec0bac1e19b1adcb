#include "lexicon/compiler/automaton_builder.hpp"

#include "lexicon/exception.hpp"

#include <algorithm>

namespace lexicon {

namespace {

std::size_t nb_labels(const SourceWord& word)
{
	return word.text.size() + (word.leaf != 0 ? 1 : 0);
}

Label label_at(const SourceWord& word, std::size_t index)
{
	if (index == word.text.size())
		return {false, word.leaf};
	return {true, static_cast<unsigned char>(word.text[index])};
}

[[noreturn]] void fail_as_not_sorted()
{
	throw Commom::Exception("Error while building the automata. Maybe your source file is not sorted.\n"
							"Sort your source file or use the functionality with sorting (see API)");
}

}

void AutomatonBuilder::add(const SourceWord& word)
{
	const std::size_t length = nb_labels(word);
	const std::size_t depth = find_common_prefix(word);
	if (depth == length)
		fail_as_not_sorted();
	close_states_after(depth);

	const Label label = label_at(word, depth);
	const auto place = std::lower_bound(open_.begin() + static_cast<std::ptrdiff_t>(path_[depth].first), open_.end(), label,
		[](const BuilderTransition& transition, const Label& wanted) { return transition.label < wanted; });
	if (place != open_.end() && place->label == label)
		fail_as_not_sorted(); // it leads to a finished state
	path_[depth].current = static_cast<std::size_t>(place - open_.begin());
	open_.insert(place, {label, depth + 1 == length});
	for (std::size_t i = depth + 1; i < length; ++i) {
		path_.push_back({open_.size(), open_.size()});
		open_.push_back({label_at(word, i), i + 1 == length});
	}
	path_.push_back({open_.size(), open_.size()});
}

AutomatonBuilder::Automaton AutomatonBuilder::finish()
{
	close_states_after(0);
	const StateNumber root = states_.add(open_);
	return {std::move(states_), root};
}

// The last state of the path is the one behind the last word; it has no transitions yet.
std::size_t AutomatonBuilder::find_common_prefix(const SourceWord& word) const
{
	const std::size_t max_length = std::min(nb_labels(word), path_.size() - 1);
	std::size_t length = 0;
	while (length < max_length && open_[path_[length].current].label == label_at(word, length))
		++length;
	return length;
}

void AutomatonBuilder::close_states_after(std::size_t depth)
{
	while (path_.size() > depth + 1) {
		const std::size_t first = path_.back().first;
		const StateNumber state = states_.add(std::span(open_).subspan(first));
		open_.resize(first);
		path_.pop_back();
		open_[path_.back().current].target = state;
	}
}

}
