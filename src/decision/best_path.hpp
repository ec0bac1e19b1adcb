#pragma once

#include "search/graph/decision_graph.hpp"
#include "search/paths/a_star.hpp"

#include <cstdint>
#include <memory>
#include <vector>

namespace ocr {

struct DecisionEngineParts;
struct DecisionEngineSettings;

// The best reading of a text.
struct BestPath
{
	std::vector<std::int32_t> edges; // of the decision graph, from the end of the text to its start
	double proba = 0.0;              // of the whole path
	std::int64_t nb_weighed_arcs = 0;
};

// What the engine's language models choose. `nb_lines_before` numbers the debug files, all but the first ones.
BestPath find_best_path(const std::shared_ptr<const DecisionGraph>& graph, const DecisionEngineParts& parts,
	const DecisionEngineSettings& settings, std::int32_t nb_lines_before, const SearchLimits& limits);

// Gives the elements on the path its probability and joins words between which it has no space. `graph` was made of `result`.
void write_best_path(const BestPath& path, DecisionGraph& graph, BasicOCRResult& result);

}
