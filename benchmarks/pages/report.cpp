/*
 * Turns measured pages into printed figures and decides whether these suffice. Pages are pooled
 * under a name built from language, condition, layout or flow, and trouble. The same name is the
 * key of the figures and of the limits, so a change to how it is built leaves existing limits
 * unmatched. Measuring and judging are apart: print_report returns the figures, and reach_limits
 * holds them against what read_limits has loaded.
 */
#include "benchmarks/pages/report.hpp"

#include "foundation/text/utf8.hpp"
#include "foundation/util/text_error.hpp"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <map>

namespace pages {

namespace {

const char* get_name(ErrorKind kind)
{
	switch (kind) {
	case ErrorKind::unknown:
		return "not recognised";
	case ErrorKind::wrong_choice:
		return "wrong choice";
	case ErrorKind::wrong_cell:
		return "wrong cell";
	case ErrorKind::lost:
		return "lost";
	case ErrorKind::added:
		return "added";
	case ErrorKind::lost_space:
		return "lost space";
	case ErrorKind::added_space:
		return "added space";
	case ErrorKind::order:
		return "order of lines";
	case ErrorKind::width:
		return "(other width)";
	}
	return "";
}

// A character of 0 means that there is none on that side. An a read as b gives "a>b", while a lost
// a and an added a both give "a"; only the kind tells them apart.
std::string describe(const ReadingError& error)
{
	const std::string truth = error.truth != 0 ? common::encode_utf8(error.truth) : "";
	const std::string read = error.read != 0 ? common::encode_utf8(error.read) : "";
	return truth.empty() || read.empty() ? truth + read : truth + ">" + read;
}

// The map hands over its keys in order and the stable sort keeps that order among equal counts, so
// the same errors print the same way.
template <class Key>
std::vector<std::pair<int, Key>> sort_by_count(const std::map<Key, int>& counts)
{
	std::vector<std::pair<int, Key>> sorted;
	sorted.reserve(counts.size());
	for (const auto& [key, count] : counts)
		sorted.emplace_back(count, key);
	std::stable_sort(sorted.begin(), sorted.end(), [](const auto& a, const auto& b) { return a.first > b.first; });
	return sorted;
}

// A kind to a line, the largest one first, with its most frequent cases.
void print_errors(const std::vector<ReadingError>& errors, std::size_t nb_listed)
{
	std::map<ErrorKind, int> kinds;
	std::map<ErrorKind, std::map<std::string, int>> cases;
	for (const ReadingError& error : errors) {
		++kinds[error.kind];
		++cases[error.kind][describe(error)];
	}
	for (const auto& [count, kind] : sort_by_count(kinds)) {
		std::printf("  %5d %-15s", count, get_name(kind));
		const auto sorted = sort_by_count(cases[kind]);
		for (std::size_t i = 0; i < std::min(sorted.size(), nb_listed); ++i)
			std::printf(" %s %d ", sorted[i].second.c_str(), sorted[i].first);
		std::printf("\n");
	}
}

}

std::string get_name(const MeasuredPage& page)
{
	const std::string_view kind = page.layout ? page.layout->name : page.style.flow == sample::TextFlow::lines ? "lines" : "columns";
	return std::string(page.style.language.folder) + (page.style.condition == Condition::clean ? "-clean-" : "-scan-") + std::string(kind) +
		(page.style.trouble == Trouble::none ? "" : "-" + std::string(get_name(page.style.trouble)));
}

Figures print_report(const std::vector<MeasuredPage>& pages, std::size_t nb_listed)
{
	constexpr int name_width = 37;
	Figures figures;
	std::map<std::string, std::vector<const MeasuredPage*>> groups;
	for (const MeasuredPage& page : pages)
		groups[get_name(page)].push_back(&page);
	for (const auto& [name, group] : groups) {
		std::size_t nb_characters = 0;
		double milliseconds = 0.0;
		std::vector<ReadingError> errors;
		for (const MeasuredPage* page : group) {
			nb_characters += page->nb_characters;
			milliseconds += page->milliseconds;
			errors.insert(errors.end(), page->errors.begin(), page->errors.end());
		}
		// Errors of width are still listed below the figure, but don't lower it.
		const auto nb_errors =
			std::count_if(errors.begin(), errors.end(), [](const ReadingError& error) { return error.kind != ErrorKind::width; });
		// With 3 errors in 600 characters this is 0.005, and the figure 99.5. The 1 keeps a group
		// without characters from a division by zero. Added characters count as errors too, so the
		// figure can fall below 0.
		const double wrong = static_cast<double>(nb_errors) / static_cast<double>(std::max<std::size_t>(nb_characters, 1));
		figures[name] = 100.0 * (1.0 - wrong);
		std::printf("%-*s %6.2f %% of %zu characters, %.0f ms a page\n", name_width, name.c_str(), figures[name], nb_characters,
			milliseconds / static_cast<double>(group.size()));
		print_errors(errors, nb_listed);
	}
	std::fflush(stdout);
	return figures;
}

Figures read_limits(const std::filesystem::path& path)
{
	std::ifstream file(path);
	Figures limits;
	std::string name;
	double least = 0.0;
	while (file >> name >> least)
		limits[name] = least;
	// A missing file leaves the list empty, and a word in place of a number stops the loop before
	// the end of the file. Both throw.
	if (limits.empty() || !file.eof())
		throw common::TextError("no list of least figures: " + path.string());
	return limits;
}

bool reach_limits(const Figures& figures, const Figures& limits)
{
	bool all_reach = true;
	// Goes over what was measured, so a limit for a kind without pages doesn't matter. The loop
	// has no early exit, so that every shortfall is printed.
	for (const auto& [name, figure] : figures) {
		const auto limit = limits.find(name);
		if (limit != limits.end() && figure >= limit->second)
			continue;
		all_reach = false;
		if (limit == limits.end())
			std::printf("%s has no least figure\n", name.c_str());
		else
			std::printf("%s stays below %.1f %%\n", name.c_str(), limit->second);
	}
	return all_reach;
}

}
