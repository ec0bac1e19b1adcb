#pragma once

#include "search/transducers/model_transducer.hpp"

#include <functional>
#include <memory>
#include <string>

namespace ocr {

struct SingleCharCombinationNode
{
	bool operator==(const SingleCharCombinationNode&) const = default;
};

}

template <>
struct std::hash<ocr::SingleCharCombinationNode>
{
	std::size_t operator()(ocr::SingleCharCombinationNode /*node*/) const noexcept { return 0; }
};

namespace ocr {

// Prefers what several recognisers read alike. It looks at each character alone.
class SingleCharCombinationModel : public ModelDefaults
{
public:
	static constexpr const char* class_name = "SingleCharCombinationModel";
	using Node = SingleCharCombinationNode;
	using Arc = DecisionGraphLabelPointer;

	std::shared_ptr<SingleCharCombinationModel> copy() const { return std::make_shared<SingleCharCombinationModel>(*this); }

	Node get_start_state() const { return {}; }
	Node get_next_state(const Arc& /*arc*/) const { return {}; }
	void visit_transitions(const DecisionGraphLabelPointer& label, const Node& /*node*/, ArcVisitor<Arc> visitor) const
	{
		visitor.visit(label);
	}
	DecisionGraphWeight get_final_weight(const Node& /*node*/) const { return {1.0, 0}; }
	DecisionGraphWeight get_transition_weight(const Arc& arc) const;
	DecisionGraphLabelPointer get_transition_label(const Arc& arc) const { return arc; }
	std::string get_weight_text(const Arc& arc) const;
	std::string get_state_text(const Node& /*node*/) const { return "node state = "; }

	common::LanguageTag language = common::LanguageTag::NOLANGUAGE; // stored only
};

void fields(common::Archive& archive, SingleCharCombinationModel& model);

}
