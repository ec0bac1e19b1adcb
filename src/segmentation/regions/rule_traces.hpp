#pragma once

#include "segmentation/regions/table_borders.hpp"

#include <cstdint>
#include <vector>

// Thin strokes that lie in one line, behind one another: the pieces of a rule.
namespace ocr_asian {

// Upright rules are looked for on the transposed page, so that all of them are level here.
struct Piece
{
	common::BasicPoint<std::int32_t> start; // of the line through its middle, at the left
	common::BasicPoint<std::int32_t> end;
	ocr_rnn::BorderSegment* rule = nullptr; // that was found whole
};

// One behind the other
using Trace = std::vector<Piece>;

inline bool is_found_rule(const Piece& piece)
{
	return piece.rule != nullptr;
}

std::int32_t get_length(const Trace& trace);
std::int32_t get_inked_length(const Trace& trace);
bool is_long(const Piece& piece, double character_size); // for a stroke of a character
std::int32_t get_max_thickness(double character_size);   // of a rule

// Those of one direction that are rules, with what else was found of the rules that are known.
std::vector<Trace> find_traces(const common::ImageAsRuns& page, ocr_rnn::TableBorders& rules,
	std::vector<ocr_rnn::BorderSegment> ocr_rnn::BorderGroup::*direction, double character_size);

}
