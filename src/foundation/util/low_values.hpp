#pragma once

#include <cstddef>
#include <vector>

namespace common {

// Calls visit(index) for the few values below a limit. Those above it are passed over many at once.
template <class Number, class Visit>
void for_each_below(Number limit, const std::vector<Number>& values, Visit visit)
{
	constexpr std::size_t block_size = 32;
	std::size_t i = 0;
	for (; i + block_size <= values.size(); i += block_size) {
		Number nb_below = 0;
		for (std::size_t j = 0; j < block_size; ++j)
			nb_below = static_cast<Number>(nb_below + (values[i + j] < limit ? 1 : 0));
		if (nb_below == 0)
			continue;
		for (std::size_t j = i; j < i + block_size; ++j)
			if (values[j] < limit)
				visit(j);
	}
	for (; i < values.size(); ++i)
		if (values[i] < limit)
			visit(i);
}

}
