#include "lexicon/compiler/body_writer.hpp"

#include "lexicon/exception.hpp"
#include "lexicon/file_format.hpp"

namespace lexicon {

namespace {

void append_word(std::string& body, const std::string& word)
{
	body += word;
	body += ' ';
}

void append_text(std::string& body, const std::string& text)
{
	append_number(body, static_cast<std::uint32_t>(text.size()));
	append_word(body, text);
}

// Gives each state the place of its transitions: first come, first served, from the root on.
class Layout
{
public:
	Layout(const BuilderStates& states, StateNumber root) : states_(states), places_(states.size(), NodeEntry::no_child)
	{
		place(root);
		std::size_t nb_passed = 0;
		while (nb_passed < order_.size())
			for (const BuilderTransition& transition : states_.transitions(order_[nb_passed++]))
				if (places_[transition.target] == NodeEntry::no_child)
					place(transition.target);
	}

	const std::vector<StateNumber>& order() const { return order_; }
	std::uint32_t place_of(StateNumber state) const { return places_[state]; }

private:
	void place(StateNumber state)
	{
		const std::size_t nb_transitions = states_.transitions(state).size();
		if (nb_transitions == 0)
			return;
		if (nb_entries_ > NodeEntry::max_child)
			throw Commom::Exception("There are too many words for one lexicon.");
		places_[state] = static_cast<std::uint32_t>(nb_entries_);
		nb_entries_ += nb_transitions;
		order_.push_back(state);
	}

	const BuilderStates& states_;
	std::vector<std::uint32_t> places_;
	std::vector<StateNumber> order_;
	std::size_t nb_entries_ = 0;
};

}

void append_rules(std::string& body, const std::vector<std::string>& rules)
{
	append_number(body, static_cast<std::uint32_t>(rules.size()));
	for (const std::string& rule : rules)
		append_word(body, rule);
}

void append_regexps(std::string& body, const std::vector<RegexpEntry>& entries)
{
	append_number(body, static_cast<std::uint32_t>(entries.size()));
	for (const RegexpEntry& entry : entries) {
		append_text(body, entry.pattern);
		append_text(body, entry.result);
		append_number(body, entry.id);
	}
}

void append_attributes(std::string& body, const AttributeTable& attributes)
{
	append_number(body, static_cast<std::uint32_t>(attributes.size()));
	for (const Attribute& attribute : attributes) {
		append_number(body, static_cast<std::uint32_t>(attribute.values.size()));
		append_word(body, attribute.name);
		for (const std::string& value : attribute.values)
			append_word(body, value);
	}
}

void append_automaton(std::string& body, const AutomatonBuilder::Automaton& automaton)
{
	const Layout layout(automaton.states, automaton.root);
	for (const StateNumber state : layout.order()) {
		const std::span<const BuilderTransition> transitions = automaton.states.transitions(state);
		for (const BuilderTransition& transition : transitions) {
			const Label& label = transition.label;
			NodeEntry entry;
			entry.byte = static_cast<unsigned char>(label.is_byte ? label.value : 0);
			entry.word_end = transition.word_end;
			entry.last_sibling = &transition == &transitions.back();
			entry.child = label.is_byte ? layout.place_of(transition.target) : label.value;
			append_entry(body, entry);
		}
	}
}

void append_leaves(std::string& body, const std::vector<Leaf>& leaves)
{
	if (leaves.empty())
		throw Commom::Exception("There is no leaves used in this dictionary. Please use dictionary version without leaves.");
	for (const Leaf& leaf : leaves) {
		for (const int value : leaf) {
			body.push_back(static_cast<char>(value >> 8));
			body.push_back(static_cast<char>(value));
		}
	}
}

}
