#include "page/table/cell_grid.hpp"

#include <algorithm>
#include <cstddef>

namespace ocr {

namespace {

// The begin of a cell, or its end.
struct Edge
{
	std::int32_t CellExtent::*place;
	std::int32_t CellExtent::*rule;
	std::int32_t TableRule::*nb_cells; // that have this edge on the rule
	std::ptrdiff_t outwards;           // the step to the next rule away from the cell
};

constexpr Edge start_edge = {&CellExtent::begin, &CellExtent::first_rule, &TableRule::cells_starting, -1};
constexpr Edge end_edge = {&CellExtent::end, &CellExtent::end_rule, &TableRule::cells_ending, 1};

// How edges leave a rule without a bar. What makes a rule strong, besides a bar, is the number of edges of one kind on it.
struct EdgeMove
{
	Edge edge;
	std::int32_t TableRule::*strength;
	std::int32_t weak_below;
	std::int32_t strong_from;
};

constexpr EdgeMove to_next_start_of_rows = {end_edge, &TableRule::cells_starting, 1, 2};
constexpr EdgeMove to_last_end_of_rows = {start_edge, &TableRule::cells_ending, 1, 2};
constexpr EdgeMove to_aligned_starts = {start_edge, &TableRule::cells_starting, 2, 2};
constexpr EdgeMove to_aligned_ends = {end_edge, &TableRule::cells_ending, 2, 2};
constexpr EdgeMove stretch_left = {start_edge, &TableRule::cells_ending, 1, 1};
constexpr EdgeMove stretch_right = {end_edge, &TableRule::cells_starting, 1, 1};

class RuleCleaner
{
public:
	RuleCleaner(TableCandidate& its_candidate, const GridAxis& its_axis) :
		candidate(its_candidate), axis(its_axis), rules((candidate.*axis.table).rules)
	{}

	std::ptrdiff_t get_nb_rules() const { return std::ssize(rules); }
	TableRule& rule(std::ptrdiff_t i) { return rules[static_cast<std::size_t>(i)]; }

	// Past all other cells, but never to the first or the last rule.
	void move_edges_freely(std::ptrdiff_t from, const EdgeMove& move)
	{
		move_edges(from, move, [&](const CandidateCell& /*cell*/) {
			for (std::ptrdiff_t to = from + move.edge.outwards; !is_outermost(to, move.edge); to += move.edge.outwards) {
				if (is_strong(rule(to), move))
					return to;
			}
			return from;
		});
	}

	// As far as no other cell is in the way.
	void move_edges_up_to_neighbours(std::ptrdiff_t from, const EdgeMove& move)
	{
		move_edges(from, move, [&](const CandidateCell& cell) {
			std::ptrdiff_t to = from;
			do {
				to += move.edge.outwards;
				if (is_other_cell_between(cell, rule(from).position, rule(to).position))
					return to - move.edge.outwards;
			} while (!is_outermost(to, move.edge) && !is_strong(rule(to), move));
			return to;
		});
	}

	void join_thin_bands()
	{
		for (std::ptrdiff_t band = 0; band < get_nb_rules() - 1; ++band)
			confirm_band(band);
		for (std::ptrdiff_t band = find_thin_band(); band >= 0; band = find_thin_band()) {
			join_rules_of_band(band);
			rule(band).band_flag = true;
			confirm_band(band);
			confirm_band(band - 1);
		}
	}

	// Cells beside an unconfirmed band grow over it.
	void close_band(std::ptrdiff_t band)
	{
		const TableRule& first = rule(band);
		const TableRule& second = rule(band + 1);
		const bool grow_forwards = !first.includeBar && (second.includeBar || count_edges(first) <= count_edges(second));
		const Edge& edge = grow_forwards ? end_edge : start_edge;
		const std::ptrdiff_t from = grow_forwards ? band : band + 1;
		for (CandidateCell& cell : candidate.cells) {
			if (is_on_rule(cell, edge, from) && !is_other_cell_between(cell, first.position, second.position))
				put_on_rule(cell, edge, from, from + edge.outwards);
		}
	}

	void remove_unused_rules() { remove_rules_without_bar_or_cell(rules); }

private:
	static std::int32_t count_edges(const TableRule& rule) { return rule.cells_starting + rule.cells_ending; }
	static bool is_strong(const TableRule& rule, const EdgeMove& move)
	{
		return rule.includeBar || rule.*move.strength >= move.strong_from;
	}

	bool is_outermost(std::ptrdiff_t i, const Edge& edge) const { return edge.outwards < 0 ? i <= 0 : i >= get_nb_rules() - 1; }

	bool is_on_rule(const CandidateCell& cell, const Edge& edge, std::ptrdiff_t i)
	{
		return cell.*axis.cell.*edge.place == rule(i).position;
	}

	void put_on_rule(CandidateCell& cell, const Edge& edge, std::ptrdiff_t from, std::ptrdiff_t to)
	{
		CellExtent& extent = cell.*axis.cell;
		extent.*edge.place = rule(to).position;
		extent.*edge.rule = rule(to).index;
		--(rule(from).*edge.nb_cells);
		++(rule(to).*edge.nb_cells);
	}

	template <class FindTarget>
	void move_edges(std::ptrdiff_t from, const EdgeMove& move, FindTarget find_target)
	{
		if (is_outermost(from, move.edge) || rule(from).includeBar || rule(from).*move.strength >= move.weak_below)
			return;
		for (CandidateCell& cell : candidate.cells) {
			if (!is_on_rule(cell, move.edge, from))
				continue;
			const std::ptrdiff_t to = find_target(cell);
			if (to != from)
				put_on_rule(cell, move.edge, from, to);
		}
	}

	// The cell itself lies on the border of the band, not in it.
	bool is_other_cell_between(const CandidateCell& cell, std::int32_t a, std::int32_t b) const
	{
		const std::int32_t begin = std::min(a, b);
		const std::int32_t end = std::max(a, b);
		const CellExtent& across = cell.*axis.across;
		return std::any_of(candidate.cells.begin(), candidate.cells.end(), [&](const CandidateCell& other) {
			const CellExtent& extent = other.*axis.cell;
			const CellExtent& other_across = other.*axis.across;
			return extent.begin < end && extent.end > begin && other_across.begin < across.end && other_across.end > across.begin;
		});
	}

	// A band is one of the grid when there is a bar at both sides of it, or a cell that is just as wide.
	void confirm_band(std::ptrdiff_t band)
	{
		if (band < 0 || band >= get_nb_rules() - 1)
			return;
		rule(band).band_flag = (rule(band).includeBar && rule(band + 1).includeBar) ||
			std::any_of(candidate.cells.begin(), candidate.cells.end(),
				[&](const CandidateCell& cell) { return is_on_rule(cell, start_edge, band) && is_on_rule(cell, end_edge, band + 1); });
	}

	// The thinnest one that isn't confirmed and lower than a line, or -1.
	std::ptrdiff_t find_thin_band()
	{
		std::ptrdiff_t thinnest = -1;
		std::int32_t min_width = candidate.line_height;
		for (std::ptrdiff_t band = 0; band < get_nb_rules() - 1; ++band) {
			const std::int32_t width = rule(band + 1).position - rule(band).position;
			if (!rule(band).band_flag && width < min_width) {
				thinnest = band;
				min_width = width;
			}
		}
		return thinnest;
	}

	void join_rules_of_band(std::ptrdiff_t band)
	{
		TableRule& joined = rule(band);
		const TableRule dropped = rule(band + 1);
		const std::int32_t position = count_edges(joined) > count_edges(dropped) ? joined.position : dropped.position;
		for (CandidateCell& cell : candidate.cells) {
			CellExtent& extent = cell.*axis.cell;
			for (const Edge& edge : {start_edge, end_edge}) {
				if (is_on_rule(cell, edge, band + 1))
					put_on_rule(cell, edge, band + 1, band);
				if (is_on_rule(cell, edge, band))
					extent.*edge.place = position;
			}
		}
		for (TableBar& bar : (candidate.*axis.table).bars) {
			if (bar.position == joined.position || bar.position == dropped.position)
				bar.position = position;
		}
		joined.position = joined.begin = joined.end = position;
		joined.includeBar = joined.includeBar || dropped.includeBar;
		rules.erase(rules.begin() + band + 1);
	}

	TableCandidate& candidate;
	const GridAxis& axis;
	std::vector<TableRule>& rules;
};

}

void remove_rules_without_bar_or_cell(std::vector<TableRule>& rules)
{
	std::erase_if(rules, [](const TableRule& rule) { return !rule.includeBar && rule.cells_starting == 0 && rule.cells_ending == 0; });
}

void clean_row_rules(TableCandidate& candidate)
{
	RuleCleaner cleaner(candidate, row_axis);
	for (std::ptrdiff_t i = 0; i < cleaner.get_nb_rules(); ++i) {
		cleaner.move_edges_freely(i, to_next_start_of_rows);
		cleaner.move_edges_freely(i, to_last_end_of_rows);
	}
	cleaner.remove_unused_rules();
	cleaner.join_thin_bands();
}

void clean_column_rules(TableCandidate& candidate)
{
	RuleCleaner cleaner(candidate, column_axis);
	for (std::ptrdiff_t i = 0; i < cleaner.get_nb_rules(); ++i) {
		for (const EdgeMove& move : {to_aligned_starts, stretch_right, to_aligned_ends, stretch_left})
			cleaner.move_edges_up_to_neighbours(i, move);
	}
	cleaner.remove_unused_rules();
	for (std::ptrdiff_t i = 0; i < cleaner.get_nb_rules(); ++i) {
		for (const EdgeMove& move : {stretch_right, stretch_left})
			cleaner.move_edges_up_to_neighbours(i, move);
	}
	cleaner.remove_unused_rules();
	cleaner.join_thin_bands();
	for (std::ptrdiff_t band = 0; band < cleaner.get_nb_rules() - 1; ++band) {
		if (!cleaner.rule(band).band_flag)
			cleaner.close_band(band);
	}
	cleaner.remove_unused_rules();
}

}
