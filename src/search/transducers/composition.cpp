#include "search/transducers/composition.hpp"

#include <utility>

namespace ocr {

DecisionGraphWFST::DecisionGraphWFST(std::shared_ptr<const DecisionGraph> decision_graph) : graph(std::move(decision_graph)) {}

NodeHandle DecisionGraphWFST::get_start_node()
{
	return make_node(graph->get_start_node());
}

NodeHandle DecisionGraphWFST::get_destination(const ArcHandle& arc)
{
	return make_node(graph->get_arc_destination(arcs[arc]));
}

void DecisionGraphWFST::visit_out_arcs(const NodeHandle& node, ArcVisitor<ArcHandle> visitor)
{
	for (const std::int32_t edge : graph->get_out_edges(nodes[node]))
		visitor.visit(arcs.make_handle(edge));
}

AverageProba DecisionGraphWFST::get_final_weight(const NodeHandle& node)
{
	return lift(graph->get_final_weight(nodes[node]));
}

AverageProba DecisionGraphWFST::get_arc_weight(const ArcHandle& arc)
{
	return lift(graph->get_arc_weight(arcs[arc]));
}

DecisionGraphLabelPointer DecisionGraphWFST::get_arc_label(const ArcHandle& arc)
{
	return graph->get_arc_label(arcs[arc]);
}

std::string DecisionGraphWFST::get_arc_weight_text(const ArcHandle& arc)
{
	return graph->get_arc_weight_text(arcs[arc]);
}

std::string DecisionGraphWFST::get_final_weight_text(const NodeHandle& node)
{
	return graph->get_final_weight_text(nodes[node]);
}

std::string DecisionGraphWFST::get_node_text(const NodeHandle& /*node*/)
{
	return {};
}

NodeHandle DecisionGraphWFST::make_node(std::int32_t node)
{
	return nodes.make_handle(node, static_cast<std::size_t>(node));
}

ComposedGraph::ComposedGraph(std::shared_ptr<ExplicitWFST> graph, std::shared_ptr<LanguageModel> language_model) :
	first(std::move(graph)), model(std::move(language_model))
{}

void ComposedGraph::clear_caches()
{
	first->clear_caches();
	model->clear_caches();
}

NodeHandle ComposedGraph::get_start_node()
{
	return make_node(first->get_start_node(), model->get_start_node());
}

NodeHandle ComposedGraph::get_destination(const ArcHandle& arc)
{
	const ComposedArc& pair = arcs[arc];
	return make_node(first->get_destination(pair.first), model->get_destination(pair.second));
}

void ComposedGraph::visit_out_arcs(const NodeHandle& node, ArcVisitor<ArcHandle> visitor)
{
	const ComposedNode& pair = nodes[node];
	first->visit_out_arcs(pair.first, [&](const ArcHandle& first_arc) {
		model->visit_out_arcs(first->get_arc_label(first_arc), pair.second, [&](const ArcHandle& model_arc) {
			visitor.visit(arcs.make_handle({first_arc, model_arc}));
		});
	});
}

AverageProba ComposedGraph::get_final_weight(const NodeHandle& node)
{
	const ComposedNode& pair = nodes[node];
	return combine_with_model_weight(first->get_final_weight(pair.first), lift(model->get_final_weight(pair.second)));
}

AverageProba ComposedGraph::get_arc_weight(const ArcHandle& arc)
{
	const ComposedArc& pair = arcs[arc];
	return combine_with_model_weight(first->get_arc_weight(pair.first), lift(model->get_arc_weight(pair.second)));
}

DecisionGraphLabelPointer ComposedGraph::get_arc_label(const ArcHandle& arc)
{
	return model->get_arc_label(arcs[arc].second);
}

std::string ComposedGraph::get_arc_weight_text(const ArcHandle& arc)
{
	const ComposedArc& pair = arcs[arc];
	return first->get_arc_weight_text(pair.first) + "\n" + model->get_arc_weight_text(pair.second);
}

std::string ComposedGraph::get_final_weight_text(const NodeHandle& node)
{
	const ComposedNode& pair = nodes[node];
	return first->get_final_weight_text(pair.first) + "\n" + model->get_final_weight_text(pair.second);
}

std::string ComposedGraph::get_node_text(const NodeHandle& node)
{
	const ComposedNode& pair = nodes[node];
	return first->get_node_text(pair.first) + "\n" + model->get_node_text(pair.second);
}

NodeHandle ComposedGraph::make_node(NodeHandle first_node, NodeHandle model_node)
{
	const std::size_t hash = first_node.hash() * 33 + model_node.hash();
	return nodes.make_handle({std::move(first_node), std::move(model_node)}, hash);
}

MapToOriginalDecisionGraph::MapToOriginalDecisionGraph(std::shared_ptr<const DecisionGraphWFST> decision_graph,
	std::vector<std::shared_ptr<const ComposedGraph>> compositions_from_below, std::size_t nb_step1_models) :
	graph(std::move(decision_graph)),
	compositions(std::move(compositions_from_below)), nb_step1(nb_step1_models)
{}

NodeHandle MapToOriginalDecisionGraph::take_out_models(NodeHandle node, std::size_t nb_left) const
{
	for (std::size_t i = compositions.size(); i > nb_left; --i)
		node = compositions[i - 1]->get_composed_node(node).first;
	return node;
}

std::int32_t MapToOriginalDecisionGraph::map_arc_to_original_edge(const ArcHandle& arc) const
{
	const ArcHandle* original = &arc;
	for (std::size_t i = compositions.size(); i > 0; --i)
		original = &compositions[i - 1]->get_composed_arc(*original).first;
	return graph->get_decision_edge(*original);
}

ComposedGraphs compose_with_language_models(std::shared_ptr<const DecisionGraph> decision_graph,
	std::span<const std::shared_ptr<LanguageModel>> step1_models, std::span<const std::shared_ptr<LanguageModel>> step2_models)
{
	const auto original = std::make_shared<DecisionGraphWFST>(std::move(decision_graph));
	std::shared_ptr<ExplicitWFST> graph = original;
	std::vector<std::shared_ptr<const ComposedGraph>> compositions;
	const auto compose = [&](std::span<const std::shared_ptr<LanguageModel>> models) {
		for (const std::shared_ptr<LanguageModel>& model : models) {
			const auto composed = std::make_shared<ComposedGraph>(graph, model);
			compositions.push_back(composed);
			graph = composed;
		}
		return graph;
	};

	std::shared_ptr<ExplicitWFST> step1_graph = compose(step1_models);
	std::shared_ptr<ExplicitWFST> full_graph = compose(step2_models);
	return {std::move(full_graph), std::move(step1_graph), {original, std::move(compositions), step1_models.size()}};
}

}
