#pragma once

#include "search/models/language_model.hpp"

#include <functional>
#include <memory>
#include <utility>

namespace common {
class Archive;
}

namespace ocr {

// What a model has when it says nothing else.
//
// Beside these a model has a `class_name`, and two value types with ==, Node (with a std::hash) and Arc. It tells:
//
//   Node get_start_state();
//   Node get_next_state(const Arc&);
//   void visit_transitions(const DecisionGraphLabelPointer&, const Node&, ArcVisitor<Arc>); // the arcs that accept the label
//   DecisionGraphWeight get_final_weight(const Node&);
//   DecisionGraphWeight get_transition_weight(const Arc&);
//   DecisionGraphLabelPointer get_transition_label(const Arc&);
//   std::string get_weight_text(const Arc&);
//   std::shared_ptr<Model> copy() const; // for another thread
class ModelDefaults
{
public:
	void clear() {} // drops what it keeps from one search to the next
	void set_text_direction(common::TextDirection /*direction*/) {}
	void attach_ressources(const std::vector<std::filesystem::path>& /*search_path*/, ModelRessourcesManager& /*manager*/) {}
	void set_debug_log_directory(const std::filesystem::path& /*directory*/) {}
	void set_print_flag(bool /*print*/) {}

	template <class Node>
	std::string get_final_weight_text(const Node& /*node*/) const
	{
		return {};
	}
	template <class Node>
	std::string get_state_text(const Node& /*node*/) const
	{
		return {};
	}
};

// Makes a language model of a model: keeps its states and transitions, and hands out handles to them.
template <class Model>
class LanguageModelImpl final : public LanguageModel
{
public:
	LanguageModelImpl() = default; // to be read from a file
	explicit LanguageModelImpl(std::shared_ptr<Model> judge) : model(std::move(judge)) {}

	std::string get_class_name() const override { return std::string("LanguageModelImpl(") + Model::class_name + ")"; }
	std::shared_ptr<LanguageModel> clone() const override { return std::make_shared<LanguageModelImpl>(model->copy()); }

	void attach_ressources(const std::vector<std::filesystem::path>& search_path, ModelRessourcesManager& manager) override
	{
		model->attach_ressources(search_path, manager);
	}
	void set_text_direction(common::TextDirection direction) override { model->set_text_direction(direction); }
	void set_debug_log_directory(const std::filesystem::path& directory) override { model->set_debug_log_directory(directory); }
	void set_print_flag(bool print) override { model->set_print_flag(print); }

	void clear_caches() override { model->clear(); }
	NodeHandle get_start_node() override { return make_node(model->get_start_state()); }
	NodeHandle get_destination(const ArcHandle& arc) override { return make_node(model->get_next_state(arcs[arc])); }
	void visit_out_arcs(const DecisionGraphLabelPointer& label, const NodeHandle& node, ArcVisitor<ArcHandle> visitor) override
	{
		model->visit_transitions(label, nodes[node], [&](const Arc& arc) { visitor.visit(arcs.make_handle(arc)); });
	}
	DecisionGraphWeight get_final_weight(const NodeHandle& node) override { return model->get_final_weight(nodes[node]); }
	DecisionGraphWeight get_arc_weight(const ArcHandle& arc) override { return model->get_transition_weight(arcs[arc]); }
	DecisionGraphLabelPointer get_arc_label(const ArcHandle& arc) override { return model->get_transition_label(arcs[arc]); }
	std::string get_arc_weight_text(const ArcHandle& arc) override { return model->get_weight_text(arcs[arc]); }
	std::string get_final_weight_text(const NodeHandle& node) override { return model->get_final_weight_text(nodes[node]); }
	std::string get_node_text(const NodeHandle& node) override { return model->get_state_text(nodes[node]); }

private:
	using Node = typename Model::Node;
	using Arc = typename Model::Arc;

	template <class AnyModel>
	friend void fields(common::Archive& archive, LanguageModelImpl<AnyModel>& language_model);

	NodeHandle make_node(Node node)
	{
		const std::size_t hash = std::hash<Node>()(node);
		return nodes.make_handle(std::move(node), hash);
	}

	std::shared_ptr<Model> model; // "originalGraph" in a file
	common::RefCountedPool<WFSTNode, Node> nodes;
	common::RefCountedPool<WFSTArc, Arc> arcs;
};

}
