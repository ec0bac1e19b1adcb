#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>

namespace common {

// The edges of sorted intervals, one after the other: a start, the end behind it, the next start and so on.
// `Bounds` turns an element into a pair of its start and its end (exclusive).
template <class Iterator, class Bounds>
class IntervalEdges
{
public:
	static constexpr std::int32_t none = std::numeric_limits<std::int32_t>::max();

	IntervalEdges(Iterator begin, Iterator end, Bounds interval_bounds) : current(begin), last(end), bounds(interval_bounds)
	{
		find_edge();
	}

	std::int32_t next() const { return edge; } // `none` behind the last interval
	bool is_inside() const { return inside; }

	void pass(std::int32_t position)
	{
		while (current != last && edge <= position) {
			if (inside)
				++current;
			inside = !inside;
			find_edge();
		}
	}

private:
	void find_edge()
	{
		if (current == last)
			edge = none;
		else
			edge = inside ? bounds(*current).second : bounds(*current).first;
	}

	Iterator current;
	Iterator last;
	Bounds bounds;
	std::int32_t edge = none;
	bool inside = false;
};

// Calls visit(start, end, kind) for the longest stretches with the same kind = classify(is in a, is in b), from left to right.
// Stretches of the kind {} are left out. Touching intervals count as one.
template <class EdgesA, class EdgesB, class Classify, class Visit>
void sweep_intervals(EdgesA a, EdgesB b, Classify classify, Visit visit)
{
	using Kind = decltype(classify(false, false));
	Kind kind{};
	std::int32_t start = 0;
	std::int32_t position = std::min(a.next(), b.next());
	while (position != EdgesA::none) {
		a.pass(position);
		b.pass(position);
		const Kind next_kind = classify(a.is_inside(), b.is_inside());
		if (next_kind != kind) {
			if (kind != Kind{})
				visit(start, position, kind);
			kind = next_kind;
			start = position;
		}
		position = std::min(a.next(), b.next());
	}
	if (kind != Kind{})
		visit(start, position, kind);
}

enum class Change
{
	none,
	begins,
	ends
};

// A kind for sweep_intervals() over a state and the state after it.
constexpr Change find_change(bool before, bool after)
{
	if (before == after)
		return Change::none;
	return after ? Change::begins : Change::ends;
}

}
