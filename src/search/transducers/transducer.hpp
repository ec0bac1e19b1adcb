#pragma once

#include "search/graph/decision_label.hpp"
#include "search/transducers/ref_counted_pool.hpp"
#include "search/transducers/weights.hpp"

#include <concepts>
#include <string>

namespace ocr {

struct WFSTNode;
struct WFSTArc;
using NodeHandle = common::RefCountedID<WFSTNode>;
using ArcHandle = common::RefCountedID<WFSTArc>;

// What a transducer calls for each arc: any callable, which must outlive the call that it is passed to.
template <class Arc>
class ArcVisitor
{
public:
	template <std::invocable<const Arc&> Function>
	ArcVisitor(const Function& function) :
		target(&function), call([](const void* callable, const Arc& arc) { (*static_cast<const Function*>(callable))(arc); })
	{}

	void visit(const Arc& arc) const { call(target, arc); }

private:
	const void* target;
	void (*call)(const void*, const Arc&);
};

// A weighted graph whose nodes and arcs are made when somebody asks for them.
// Handles keep them alive, and must be gone before the transducer is. The texts are for debug files.
class ExplicitWFST
{
public:
	virtual ~ExplicitWFST() = default;

	virtual void clear_caches() = 0;
	virtual NodeHandle get_start_node() = 0;
	virtual NodeHandle get_destination(const ArcHandle& arc) = 0;
	virtual void visit_out_arcs(const NodeHandle& node, ArcVisitor<ArcHandle> visitor) = 0;
	virtual AverageProba get_final_weight(const NodeHandle& node) = 0; // how good it is to end there
	virtual AverageProba get_arc_weight(const ArcHandle& arc) = 0;
	virtual DecisionGraphLabelPointer get_arc_label(const ArcHandle& arc) = 0;
	virtual std::string get_arc_weight_text(const ArcHandle& arc) = 0;
	virtual std::string get_final_weight_text(const NodeHandle& node) = 0;
	virtual std::string get_node_text(const NodeHandle& node) = 0;
};

// The same, but only the arcs that accept a label can be listed: a language model has one for every text.
class ImplicitWFST
{
public:
	virtual ~ImplicitWFST() = default;

	virtual void clear_caches() = 0;
	virtual NodeHandle get_start_node() = 0;
	virtual NodeHandle get_destination(const ArcHandle& arc) = 0;
	virtual void visit_out_arcs(const DecisionGraphLabelPointer& label, const NodeHandle& node, ArcVisitor<ArcHandle> visitor) = 0;
	virtual DecisionGraphWeight get_final_weight(const NodeHandle& node) = 0;
	virtual DecisionGraphWeight get_arc_weight(const ArcHandle& arc) = 0;
	virtual DecisionGraphLabelPointer get_arc_label(const ArcHandle& arc) = 0;
	virtual std::string get_arc_weight_text(const ArcHandle& arc) = 0;
	virtual std::string get_final_weight_text(const NodeHandle& node) = 0;
	virtual std::string get_node_text(const NodeHandle& node) = 0;
};

}
