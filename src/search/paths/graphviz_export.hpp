#pragma once

#include "search/paths/a_star.hpp"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>

namespace ocr {

struct GraphExport
{
	const ShortestPathResult* search = nullptr; // then only what it has reached is written
	const DistanceToEndMap* distances = nullptr;
	// How many arcs of a node are written that lie neither on a best path to the end nor on one of the search; none: all.
	std::optional<std::int32_t> max_other_arcs = std::nullopt;
};

// GraphViz files for debugging. An arc of the search is red, one on a best path to the end green; the best path is thick.
void export_graph(const std::filesystem::path& path, ExplicitWFST& graph, const GraphExport& options);
void export_decision_graph(const std::filesystem::path& path, std::shared_ptr<const DecisionGraph> graph);

}
