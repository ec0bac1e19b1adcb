#pragma once

#include "benchmarks/pages/comparison.hpp"
#include "benchmarks/pages/layouts.hpp"

#include <cstddef>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace pages {

struct MeasuredPage
{
	PageStyle style;
	unsigned number = 0;
	std::optional<Layout> layout{}; // of a page that is no book page
	std::size_t nb_characters = 0;
	double milliseconds = 0.0;
	std::vector<ReadingError> errors{};
};

std::string get_name(const MeasuredPage& page); // its kind: ja-scan-lines

using Figures = std::map<std::string, double>; // percent of the characters that are right, by the kind of page

// How much is right for each kind of page, and the errors, the most frequent kind first, each with its `nb_listed` most frequent cases.
Figures print_report(const std::vector<MeasuredPage>& pages, std::size_t nb_listed);

Figures read_limits(const std::filesystem::path& path);           // a line for each kind: its name and its least figure
bool reach_limits(const Figures& figures, const Figures& limits); // tells those that don't, or that have no limit

}
