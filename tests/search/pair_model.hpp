#pragma once

#include "search/transducers/model_transducer.hpp"

#include <functional>
#include <memory>
#include <string>
#include <utility>

// A small language model: it weighs a character by the one before it. A weight below 0 refuses the character.
class PairModel : public ocr::ModelDefaults
{
public:
	static constexpr const char* class_name = "PairModel";

	using Node = char16_t; // the last character, 0 at the start
	struct Arc
	{
		ocr::DecisionGraphLabelPointer label;
		char16_t previous = 0;

		bool operator==(const Arc&) const = default;
	};
	using WeighPair = std::function<double(char16_t previous, char16_t next)>;

	explicit PairModel(WeighPair weigh_pair) : weigh(std::move(weigh_pair)) {}
	std::shared_ptr<PairModel> copy() const { return std::make_shared<PairModel>(*this); }

	Node get_start_state() const { return 0; }
	Node get_next_state(const Arc& arc) const { return arc.label.get_value().back(); }
	void visit_transitions(const ocr::DecisionGraphLabelPointer& label, const Node& node, ocr::ArcVisitor<Arc> visitor) const
	{
		if (weigh(node, label.get_value().front()) >= 0.0)
			visitor.visit({label, node});
	}
	ocr::DecisionGraphWeight get_final_weight(const Node& /*node*/) const { return {1.0, 0}; }
	ocr::DecisionGraphWeight get_transition_weight(const Arc& arc) const
	{
		return {weigh(arc.previous, arc.label.get_value().front()), arc.label.get_nb_pixels()};
	}
	ocr::DecisionGraphLabelPointer get_transition_label(const Arc& arc) const { return arc.label; }
	std::string get_weight_text(const Arc& arc) const { return "pair weight= " + ocr::to_text(get_transition_weight(arc)); }

private:
	WeighPair weigh;
};

inline std::shared_ptr<ocr::LanguageModel> make_pair_model(PairModel::WeighPair weigh)
{
	return std::make_shared<ocr::LanguageModelImpl<PairModel>>(std::make_shared<PairModel>(std::move(weigh)));
}
