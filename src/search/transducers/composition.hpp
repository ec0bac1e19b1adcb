#pragma once

#include "search/graph/decision_graph.hpp"
#include "search/models/language_model.hpp"
#include "search/transducers/transducer.hpp"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <utility>
#include <vector>

namespace ocr {

// A decision graph as a transducer.
class DecisionGraphWFST final : public ExplicitWFST
{
public:
	explicit DecisionGraphWFST(std::shared_ptr<const DecisionGraph> decision_graph);

	std::int32_t get_decision_edge(const ArcHandle& arc) const { return arcs[arc]; }

	void clear_caches() override {}
	NodeHandle get_start_node() override;
	NodeHandle get_destination(const ArcHandle& arc) override;
	void visit_out_arcs(const NodeHandle& node, ArcVisitor<ArcHandle> visitor) override;
	AverageProba get_final_weight(const NodeHandle& node) override;
	AverageProba get_arc_weight(const ArcHandle& arc) override;
	DecisionGraphLabelPointer get_arc_label(const ArcHandle& arc) override;
	std::string get_arc_weight_text(const ArcHandle& arc) override;
	std::string get_final_weight_text(const NodeHandle& node) override;
	std::string get_node_text(const NodeHandle& node) override;

private:
	NodeHandle make_node(std::int32_t node);

	std::shared_ptr<const DecisionGraph> graph;
	common::RefCountedPool<WFSTNode, std::int32_t> nodes;
	common::RefCountedPool<WFSTArc, std::int32_t> arcs;
};

struct ComposedNode
{
	NodeHandle first;  // of the graph
	NodeHandle second; // of the language model

	bool operator==(const ComposedNode&) const = default;
};

struct ComposedArc
{
	ArcHandle first;
	ArcHandle second;

	bool operator==(const ComposedArc&) const = default;
};

// The paths of a graph that a language model accepts, weighed by both.
class ComposedGraph final : public ExplicitWFST
{
public:
	ComposedGraph(std::shared_ptr<ExplicitWFST> graph, std::shared_ptr<LanguageModel> language_model);

	const ComposedNode& get_composed_node(const NodeHandle& node) const { return nodes[node]; }
	const ComposedArc& get_composed_arc(const ArcHandle& arc) const { return arcs[arc]; }

	void clear_caches() override;
	NodeHandle get_start_node() override;
	NodeHandle get_destination(const ArcHandle& arc) override;
	void visit_out_arcs(const NodeHandle& node, ArcVisitor<ArcHandle> visitor) override;
	AverageProba get_final_weight(const NodeHandle& node) override;
	AverageProba get_arc_weight(const ArcHandle& arc) override;
	DecisionGraphLabelPointer get_arc_label(const ArcHandle& arc) override;
	std::string get_arc_weight_text(const ArcHandle& arc) override;
	std::string get_final_weight_text(const NodeHandle& node) override;
	std::string get_node_text(const NodeHandle& node) override;

private:
	NodeHandle make_node(NodeHandle first_node, NodeHandle model_node);

	// Before the pools: what is left in these holds handles into both.
	std::shared_ptr<ExplicitWFST> first;
	std::shared_ptr<LanguageModel> model;
	common::RefCountedPool<WFSTNode, ComposedNode> nodes;
	common::RefCountedPool<WFSTArc, ComposedArc> arcs;
};

// Leads back from a full composition to what it was made of.
class MapToOriginalDecisionGraph
{
public:
	MapToOriginalDecisionGraph(std::shared_ptr<const DecisionGraphWFST> decision_graph,
		std::vector<std::shared_ptr<const ComposedGraph>> compositions_from_below, std::size_t nb_step1_models);

	NodeHandle map_to_original_node(NodeHandle node) const { return take_out_models(std::move(node), nb_step1); } // of the step-1 graph
	NodeHandle map_to_decision_node(NodeHandle node) const { return take_out_models(std::move(node), 0); }
	std::int32_t map_arc_to_original_edge(const ArcHandle& arc) const; // of the decision graph

private:
	NodeHandle take_out_models(NodeHandle node, std::size_t nb_left) const;

	std::shared_ptr<const DecisionGraphWFST> graph;
	std::vector<std::shared_ptr<const ComposedGraph>> compositions;
	std::size_t nb_step1;
};

struct ComposedGraphs
{
	std::shared_ptr<ExplicitWFST> full_graph;
	std::shared_ptr<ExplicitWFST> step1_graph; // without the models of the second step; the same object when there are none
	MapToOriginalDecisionGraph map;
};

// Nothing is expanded yet. The models may serve one search at a time.
ComposedGraphs compose_with_language_models(std::shared_ptr<const DecisionGraph> decision_graph,
	std::span<const std::shared_ptr<LanguageModel>> step1_models, std::span<const std::shared_ptr<LanguageModel>> step2_models);

}
