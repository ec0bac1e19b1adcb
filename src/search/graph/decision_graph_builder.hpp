#pragma once

#include "search/graph/decision_graph.hpp"

#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

namespace ocr {

// Fills a decision graph. An element begins at one node, however many others lead to it.
// Words without blobs, and lines without such words, are passed over: their nodes would be ends of the text.
class DecisionGraphBuilder
{
public:
	DecisionGraphBuilder(DecisionGraph& graph, const BasicOCRResult& text);

	void build_line(std::int32_t line);
	void build_zone(std::int32_t zone);

private:
	using NodeOfElement = std::unordered_map<std::int32_t, std::int32_t>;

	// An element on the way along a chain of lines, words or blobs.
	struct Link
	{
		std::int32_t element = -1;
		std::int32_t begin = -1; // node
		std::int32_t next = -1;  // element
		std::int32_t next_begin = -1;
		std::int32_t end = -1; // node from which a separator leads to the next element; blobs have none
	};
	enum class Separator : bool
	{
		none,
		between_elements
	};

	// Each adds an element and what follows it, up to where the graph already goes on.
	void add_line_edges(std::int32_t line, std::int32_t from, std::int32_t to);
	void add_line_content(std::int32_t line, std::int32_t from, std::int32_t to);
	void add_word_edges(std::int32_t word, std::int32_t from, std::span<const std::int32_t> targets);
	void add_character_edges(
		std::int32_t blob, std::int32_t word, std::int32_t from, std::span<const std::int32_t> targets, double word_probability);

	template <class GetNext>
	std::vector<Link> follow_chain(
		std::int32_t element, std::int32_t from, NodeOfElement& begin_nodes, Separator separator, GetNext get_next);
	std::int32_t skip_empty_words(std::int32_t word) const; // to the next word that has a blob, itself included
	std::int32_t skip_empty_lines(std::int32_t line) const;
	std::int32_t add_node();
	void add_edge(std::int32_t from, const DecisionGraphEdge& edge);

	DecisionGraph& graph;
	const BasicOCRResult& text;
	NodeOfElement node_of_line;
	NodeOfElement node_of_word;
	NodeOfElement node_of_blob;
	std::int32_t end_node;
};

}
