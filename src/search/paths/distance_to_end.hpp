#pragma once

#include "search/transducers/composition.hpp"

#include <boost/unordered/unordered_flat_map.hpp>

#include <functional>
#include <optional>

namespace ocr {

template <class Value>
using NodeMap = boost::unordered_flat_map<NodeHandle, Value, std::hash<NodeHandle>>;

// The best weight from a node to the end of the text, or what a search may take for it.
class DistanceToEndMap
{
public:
	virtual ~DistanceToEndMap() = default;
	virtual AverageProba get_distance_to_end(const NodeHandle& node) const = 0;
	virtual NodeHandle get_place(const NodeHandle& node) const { return node; } // equal for nodes that differ only in what came before
};

// Of all nodes that can be reached from a graph's start.
class SimpleDistanceToEndMap final : public DistanceToEndMap
{
public:
	explicit SimpleDistanceToEndMap(ExplicitWFST& graph);                    // throws when it has a cycle
	AverageProba get_distance_to_end(const NodeHandle& node) const override; // throws for a node of elsewhere

private:
	NodeMap<std::optional<AverageProba>> distances; // none while it is being worked out
};

// Answers for a full composition with the distances of its step-1 graph. Both arguments must outlive it.
class MappedDistanceToEnd final : public DistanceToEndMap
{
public:
	MappedDistanceToEnd(const DistanceToEndMap& step1_distances, const MapToOriginalDecisionGraph& composition_map) :
		distances(step1_distances), map(composition_map)
	{}
	AverageProba get_distance_to_end(const NodeHandle& node) const override
	{
		return distances.get_distance_to_end(map.map_to_original_node(node));
	}
	NodeHandle get_place(const NodeHandle& node) const override { return map.map_to_decision_node(node); }

private:
	const DistanceToEndMap& distances;
	const MapToOriginalDecisionGraph& map;
};

}
