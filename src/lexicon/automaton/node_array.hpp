#pragma once

#include "lexicon/file_format.hpp"
#include "lexicon/text.hpp"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace DictionaryQuery {

// Where the transitions of a state begin; 0 is the root. Any number that names no node stands for a state without transitions.
using Group = std::int32_t;
constexpr Group no_group = -2;

// The number in the lower 22 bits.
constexpr Group decode_group(std::uint32_t bits)
{
	return static_cast<Group>(bits << 10) >> 10;
}

// A transition of the automaton, with the state that it leads to.
class AutomatonNode
{
public:
	AutomatonNode() = default;
	explicit AutomatonNode(const lexicon::NodeEntry& entry) :
		bits_(entry.child | (entry.word_end ? word_end_bit : 0) | static_cast<std::uint32_t>(entry.byte) << 24)
	{}

	unsigned char byte() const { return static_cast<unsigned char>(bits_ >> 24); }
	bool word_end() const { return (bits_ & word_end_bit) != 0; }
	Group child() const { return decode_group(bits_); }

	// The end of a word in a lexicon with leaves. Its child is the number of a leaf.
	bool is_leaf() const { return byte() == 0 && word_end(); }

	std::uint32_t siblings_after = 0;

private:
	static constexpr std::uint32_t word_end_bit = 1U << 22;
	std::uint32_t bits_ = 0;
};

// The automaton of a loaded lexicon: a node for each transition. Those of one state stand together, ordered by byte.
class NodeArray
{
public:
	explicit NodeArray(std::string_view entries); // throws CorruptedBody for nodes that make no automaton
	NodeArray(const NodeArray&) = delete;
	NodeArray& operator=(const NodeArray&) = delete;

	std::span<const AutomatonNode> children(Group group) const
	{
		if (static_cast<std::size_t>(group) >= nodes_.size())
			return {};
		const AutomatonNode& first = nodes_[static_cast<std::size_t>(group)];
		return {&first, first.siblings_after + std::size_t{1}};
	}

	const AutomatonNode* find_child(Group group, char byte) const; // null when there is none

	// Follows the bytes from a state on; null when a byte has no transition, and for no bytes.
	const AutomatonNode* find_path(Group group, std::string_view bytes) const;

	// Calls visit(character, last node) for every whole character that leaves the state.
	template <class Visit>
	void for_each_character(Group group, const Visit& visit) const
	{
		visit_characters(group, {}, 0, visit);
	}

	// Calls visit(word, last node) for every word, in their order. The leaf entries of a lexicon with leaves
	// come as words with a zero byte at their end.
	template <class Visit>
	void for_each_word(const Visit& visit) const;

	int countWordEnds(Group group) const; // among the transitions of the state

private:
	void move_leaves_to_front();
	void check_children() const;
	bool begins_group(Group group) const;

	template <class Visit>
	void visit_characters(Group group, lexicon::Character begun, int missing, const Visit& visit) const;

	std::vector<AutomatonNode> nodes_;
	std::array<const AutomatonNode*, 256> root_{}; // the node of each first byte
};

template <class Visit>
void NodeArray::visit_characters(Group group, lexicon::Character begun, int missing, const Visit& visit) const
{
	for (const AutomatonNode& node : children(group)) {
		const char byte = static_cast<char>(node.byte());
		lexicon::Character character = begun;
		character.bytes[character.length++] = byte;
		const int still_missing = (begun.length == 0 ? lexicon::character_length(byte) : missing) - 1;
		if (still_missing == 0)
			visit(character, node);
		else if (still_missing > 0 && !node.is_leaf())
			visit_characters(node.child(), character, still_missing, visit);
	}
}

template <class Visit>
void NodeArray::for_each_word(const Visit& visit) const
{
	std::string word;
	std::vector<const AutomatonNode*> path; // the node of each byte of the word, then the next one to visit
	if (!nodes_.empty())
		path.push_back(nodes_.data());
	while (!path.empty()) {
		const AutomatonNode& node = *path.back();
		word.push_back(static_cast<char>(node.byte()));
		if (node.word_end())
			visit(std::string_view(word), node);
		const std::span<const AutomatonNode> below = node.is_leaf() ? std::span<const AutomatonNode>() : children(node.child());
		if (!below.empty()) {
			path.push_back(below.data());
			continue;
		}
		while (!path.empty() && path.back()->siblings_after == 0) {
			path.pop_back();
			word.pop_back();
		}
		if (!path.empty()) {
			++path.back();
			word.pop_back();
		}
	}
}

}
