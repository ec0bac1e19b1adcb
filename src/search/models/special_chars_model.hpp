#pragma once

#include "search/transducers/model_transducer.hpp"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

namespace ocr {

// What a line has come to. Special characters are punctuation and symbols that exist in half and in full width:
// the half ones belong to Latin text, the full ones to Asian text.
enum class SpecialCharsTag : std::int32_t
{
	start,
	last_latin,
	last_asian,
	last_special_asian,
	last_special_latin,
	latin_and_asian, // the last but one, and the last
	asian_and_latin,
	latin_and_special_asian,
	asian_and_special_latin,
	asian_and_opening_special_latin,
	special_latin_and_asian,
	special_asian_and_latin,
	rejected
};

struct SpecialCharsNode
{
	SpecialCharsTag state = SpecialCharsTag::start;
	char16_t last = 0;
	bool is_rotated = false;

	bool operator==(const SpecialCharsNode&) const = default;
};

struct SpecialCharsArc
{
	DecisionGraphLabelPointer label;
	SpecialCharsNode source;
	SpecialCharsTag state = SpecialCharsTag::start; // after it

	bool operator==(const SpecialCharsArc&) const = default;
};

}

template <>
struct std::hash<ocr::SpecialCharsNode>
{
	std::size_t operator()(const ocr::SpecialCharsNode& node) const noexcept
	{
		return (static_cast<std::size_t>(node.state) << 17U) + (std::size_t{node.last} << 1U) + (node.is_rotated ? 1U : 0U);
	}
};

namespace ocr {

// Judges how a line mixes scripts, and punctuation of both widths.
class SpecialCharsModel : public ModelDefaults
{
public:
	static constexpr const char* class_name = "SpecialCharsModel";
	using Node = SpecialCharsNode;
	using Arc = SpecialCharsArc;

	std::shared_ptr<SpecialCharsModel> copy() const { return std::make_shared<SpecialCharsModel>(*this); }

	Node get_start_state() const { return {}; }
	Node get_next_state(const Arc& arc) const;
	void visit_transitions(const DecisionGraphLabelPointer& label, const Node& node, ArcVisitor<Arc> visitor) const;
	DecisionGraphWeight get_final_weight(const Node& node) const;
	DecisionGraphWeight get_transition_weight(const Arc& arc) const;
	DecisionGraphLabelPointer get_transition_label(const Arc& arc) const { return arc.label; }
	std::string get_weight_text(const Arc& arc) const;
	std::string get_final_weight_text(const Node& node) const;
	std::string get_state_text(const Node& node) const;

	common::LanguageTag language = common::LanguageTag::NOLANGUAGE; // Korean text has rules of its own

private:
	SpecialCharsTag find_next_state(const Node& node, const std::u16string& text) const;
	double weigh_state(SpecialCharsTag state) const;
};

void fields(common::Archive& archive, SpecialCharsModel& model);

}
