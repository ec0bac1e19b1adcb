#pragma once

#include <algorithm>
#include <iterator>
#include <vector>

namespace common {

// Of an even count the upper one; 0 without a value.
template <class Number>
Number find_median(std::vector<Number> values)
{
	if (values.empty())
		return Number{};
	const auto middle = values.begin() + std::ssize(values) / 2;
	std::ranges::nth_element(values, middle);
	return *middle;
}

}
