#pragma once

#include "search/graph/decision_graph.hpp"

#include <cstdint>
#include <functional>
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
};

// What the engine's language models choose. `nb_lines_before` numbers the debug files, all but the first ones. `check_cancel` is
// called now and then in a long search, and throws to end it.
BestPath find_best_path(const std::shared_ptr<const DecisionGraph>& graph, const DecisionEngineParts& parts,
	const DecisionEngineSettings& settings, std::int32_t nb_lines_before, const std::function<void()>& check_cancel);

// Gives the elements on the path its probability and joins words between which it has no space. `graph` was made of `result`.
void write_best_path(const BestPath& path, DecisionGraph& graph, BasicOCRResult& result);

}
