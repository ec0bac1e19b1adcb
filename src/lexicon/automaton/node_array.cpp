#include "lexicon/automaton/node_array.hpp"

#include "lexicon/body_reader.hpp"

#include <algorithm>
#include <functional>

namespace DictionaryQuery {

using lexicon::CorruptedBody;
using lexicon::NodeEntry;

NodeArray::NodeArray(std::string_view entries) : nodes_(entries.size() / NodeEntry::size)
{
	std::uint32_t siblings_after = 0;
	for (std::size_t i = nodes_.size(); i-- > 0;) {
		const NodeEntry entry = lexicon::decode_entry(entries.substr(i * NodeEntry::size, NodeEntry::size));
		if (i + 1 == nodes_.size() && !entry.last_sibling)
			throw CorruptedBody();
		siblings_after = entry.last_sibling ? 0 : siblings_after + 1;
		nodes_[i] = AutomatonNode(entry);
		nodes_[i].siblings_after = siblings_after;
	}
	move_leaves_to_front();
	check_children();
	for (const AutomatonNode& node : children(0))
		root_[node.byte()] = &node;
}

// Lexicons that were written before leaf entries had their place hold them in the order of their numbers among the bytes.
void NodeArray::move_leaves_to_front()
{
	for (auto first = nodes_.begin(); first != nodes_.end();) {
		const auto end = first + static_cast<std::ptrdiff_t>(first->siblings_after) + 1;
		if (!std::is_partitioned(first, end, std::mem_fn(&AutomatonNode::is_leaf))) {
			std::stable_partition(first, end, std::mem_fn(&AutomatonNode::is_leaf));
			for (auto node = first; node != end; ++node)
				node->siblings_after = static_cast<std::uint32_t>(end - node - 1);
		}
		first = end;
	}
}

bool NodeArray::begins_group(Group group) const
{
	const auto index = static_cast<std::size_t>(group);
	return index < nodes_.size() && (index == 0 || nodes_[index - 1].siblings_after == 0);
}

// Every child has to be a group, and no way may lead back to where it was: then each walk ends, and within the array.
void NodeArray::check_children() const
{
	const auto has_child = [](const AutomatonNode& node) { return !node.is_leaf() && node.child() != no_group; };
	std::vector<std::uint32_t> references(nodes_.size());
	for (const AutomatonNode& node : nodes_) {
		if (!has_child(node))
			continue;
		if (!begins_group(node.child()))
			throw CorruptedBody();
		++references[static_cast<std::size_t>(node.child())];
	}

	std::vector<Group> free; // groups that no other one leads to any more
	for (std::size_t i = 0; i < nodes_.size(); i += nodes_[i].siblings_after + std::size_t{1})
		if (references[i] == 0)
			free.push_back(static_cast<Group>(i));
	std::size_t nb_passed = 0;
	while (!free.empty()) {
		const std::span<const AutomatonNode> group = children(free.back());
		free.pop_back();
		nb_passed += group.size();
		for (const AutomatonNode& node : group)
			if (has_child(node) && --references[static_cast<std::size_t>(node.child())] == 0)
				free.push_back(node.child());
	}
	if (nb_passed != nodes_.size())
		throw CorruptedBody();
}

const AutomatonNode* NodeArray::find_child(Group group, char byte) const
{
	constexpr std::size_t max_scanned = 5;
	const auto wanted = static_cast<unsigned char>(byte);
	if (group == 0)
		return root_[wanted];
	const std::span<const AutomatonNode> nodes = children(group);
	if (nodes.size() <= max_scanned) {
		for (const AutomatonNode& node : nodes)
			if (node.byte() == wanted)
				return &node;
		return nullptr;
	}
	const auto found = std::lower_bound(
		nodes.begin(), nodes.end(), wanted, [](const AutomatonNode& node, unsigned char value) { return node.byte() < value; });
	return found != nodes.end() && found->byte() == wanted ? &*found : nullptr;
}

const AutomatonNode* NodeArray::find_path(Group group, std::string_view bytes) const
{
	const AutomatonNode* node = nullptr;
	for (const char byte : bytes) {
		node = find_child(group, byte);
		if (node == nullptr)
			return nullptr;
		group = node->child();
	}
	return node;
}

int NodeArray::countWordEnds(Group group) const
{
	const std::span<const AutomatonNode> nodes = children(group);
	return static_cast<int>(std::count_if(nodes.begin(), nodes.end(), std::mem_fn(&AutomatonNode::word_end)));
}

}
