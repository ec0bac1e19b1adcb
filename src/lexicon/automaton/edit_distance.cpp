#include "lexicon/automaton/direct_lookups.hpp"

#include <algorithm>

namespace DictionaryQuery {

namespace {

class DistanceSearch
{
public:
	DistanceSearch(const NodeArray& nodes, std::string_view word) : nodes_(nodes), word_(word) {}

	std::vector<std::string> run(int max_distance)
	{
		if (max_distance >= 0)
			open_.push_back({0, max_distance, 0, 0, 0, false, false});
		while (!open_.empty()) {
			const Step step = open_.back();
			open_.pop_back();
			path_.resize(step.length);
			if (step.length > 0)
				path_.back() = step.byte;
			go_on_from(step);
		}
		std::sort(found_.begin(), found_.end());
		found_.erase(std::unique(found_.begin(), found_.end()), found_.end());
		return std::move(found_);
	}

private:
	// A state that was reached, with what is still to be matched from there.
	struct Step
	{
		std::size_t matched; // bytes of the word
		int budget;          // edits that are left
		Group group;
		std::size_t length; // of the path
		char byte;          // the path's last one
		bool word_end;
		bool after_edit;
	};

	void go_on_from(Step step)
	{
		for (;;) {
			const std::size_t left = word_.size() - step.matched;
			if (step.group == no_group || (left == 0 && step.word_end)) {
				if (left <= static_cast<std::size_t>(step.budget))
					found_.push_back(path_);
				return;
			}
			if (left == 0) {
				for (const AutomatonNode& node : nodes_.children(step.group))
					insert(step, node);
				return;
			}
			match_next(step);
			if (step.budget == 0)
				return;
			++step.matched; // a byte of the word is left out
			--step.budget;
			step.after_edit = true;
		}
	}

	void match_next(const Step& step)
	{
		if (step.budget == 0 && !step.after_edit) {
			if (const AutomatonNode* node = nodes_.find_child(step.group, word_[step.matched]))
				push(step, *node, 1, 0);
			return;
		}
		for (const AutomatonNode& node : nodes_.children(step.group)) {
			if (static_cast<char>(node.byte()) == word_[step.matched]) {
				push(step, node, 1, 0);
			} else if (is_continuation(node)) {
				push(step, node, 1, step.after_edit ? 0 : 1, true);
			} else {
				push(step, node, 1, 1, true);
				push(step, node, 0, 1, true);
			}
		}
	}

	// The rest of an inserted character costs nothing more.
	void insert(const Step& step, const AutomatonNode& node)
	{
		push(step, node, 0, step.after_edit && is_continuation(node) ? 0 : 1, true);
	}

	void push(const Step& step, const AutomatonNode& node, std::size_t nb_matched, int cost, bool after_edit = false)
	{
		if (step.budget >= cost)
			open_.push_back({step.matched + nb_matched, step.budget - cost, node.child(), step.length + 1, static_cast<char>(node.byte()),
				node.word_end(), after_edit});
	}

	static bool is_continuation(const AutomatonNode& node) { return (node.byte() & 0xC0) == 0x80; }

	const NodeArray& nodes_;
	std::string_view word_;
	std::string path_;
	std::vector<Step> open_;
	std::vector<std::string> found_;
};

}

std::vector<std::string> findMaxDistance(const NodeArray& nodes, std::string_view word, int max_distance)
{
	return DistanceSearch(nodes, word).run(max_distance);
}

}
