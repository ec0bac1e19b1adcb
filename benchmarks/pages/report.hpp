#pragma once

#include "benchmarks/pages/comparison.hpp"

#include <cstddef>
#include <string>
#include <vector>

namespace pages {

struct MeasuredPage
{
	PageStyle style;
	unsigned number = 0;
	std::size_t nb_characters = 0;
	double milliseconds = 0.0;
	std::vector<ReadingError> errors{};
};

std::string get_name(const PageStyle& style); // ja-scan-lines

// How much is right for each kind of page, and the errors, the most frequent kind first, each with its `nb_listed` most frequent cases.
void print_report(const std::vector<MeasuredPage>& pages, std::size_t nb_listed);

}
