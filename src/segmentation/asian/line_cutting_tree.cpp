#include "segmentation/asian/line_cutting_tree.hpp"

#include "foundation/util/median.hpp"
#include "segmentation/asian/value_histogram.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <utility>

namespace ocr_asian {

namespace {

// The halves of a long list are summed apart, which keeps more digits.
double pairwise_mean(std::span<const double> values)
{
	constexpr std::size_t max_in_one_sum = 1000;
	if (values.empty())
		return 0.0;
	const auto count = static_cast<double>(values.size());
	if (values.size() <= max_in_one_sum)
		return std::accumulate(values.begin(), values.end(), 0.0) / count;
	const std::size_t half = values.size() / 2;
	const auto nb_first = static_cast<double>(half);
	return (nb_first * pairwise_mean(values.first(half)) + (count - nb_first) * pairwise_mean(values.subspan(half))) / count;
}

double standard_deviation(const std::vector<double>& values)
{
	if (values.empty())
		return 0.0;
	const auto count = static_cast<double>(values.size());
	const double mean = std::accumulate(values.begin(), values.end(), 0.0) / count;
	const double mean_square = std::inner_product(values.begin(), values.end(), values.begin(), 0.0) / count;
	return std::sqrt(std::max(0.0, mean_square - mean * mean));
}

// The last of the lower class when two classes are as far apart as they can be. The distances are in ascending order.
std::vector<double>::const_iterator find_best_split(const std::vector<double>& distances)
{
	const double share = 1.0 / static_cast<double>(distances.size());
	double lower_weight = 0.0;
	double lower_mean = 0.0;
	double upper_weight = 1.0;
	double upper_mean = pairwise_mean(distances);
	double best_score = 0.0;
	auto best = distances.begin();
	for (auto distance = distances.begin(); distance != distances.end() - 1; ++distance) {
		lower_mean = (lower_mean * lower_weight + *distance * share) / (lower_weight + share);
		lower_weight += share;
		upper_mean = (upper_mean * upper_weight - *distance * share) / (upper_weight - share);
		upper_weight -= share;
		const double score = upper_weight * lower_weight * (lower_mean - upper_mean) * (lower_mean - upper_mean);
		if (score > best_score) {
			best_score = score;
			best = distance;
		}
	}
	return best;
}

double threshold_between_classes(std::vector<double> distances)
{
	constexpr double letter_gap_factor = 1.8;
	std::sort(distances.begin(), distances.end());
	const auto letter_gap = find_best_split(distances);
	const double threshold = *letter_gap * letter_gap_factor;
	const auto word_gap = std::upper_bound(letter_gap, distances.cend(), *letter_gap);
	// The blanks of common fonts are narrower than the factor allows.
	return word_gap == distances.end() ? threshold : std::min(threshold, (*letter_gap + *word_gap) / 2.0);
}

}

void LineCuttingTree::compare_lines(std::span<LineCuttingTree* const> lines)
{
	constexpr std::size_t min_nb_gaps = 50;
	constexpr double place_of_letter_gap = 0.35; // among all gaps in order, of which a third are blanks
	constexpr double narrowest_blank = 0.15;     // in characters, beyond the gap between letters
	constexpr double widest_blank = 1.0;         // what is wider lies beside a speck, or between two columns
	std::vector<double> widths;
	for (const LineCuttingTree* line : lines)
		widths.push_back(line->get_character_width());
	if (widths.empty())
		return;

	PageType type = {.character_width = common::find_median(std::move(widths))};
	std::vector<double> gaps; // in characters
	for (const LineCuttingTree* line : lines) {
		for (const double distance : line->get_distances())
			gaps.push_back(std::min(distance / line->get_character_width(type), widest_blank));
	}
	if (gaps.size() < min_nb_gaps)
		return;
	std::sort(gaps.begin(), gaps.end());
	const auto last_letter_gap = find_best_split(gaps);
	const double letter_gap = gaps[static_cast<std::size_t>(static_cast<double>(gaps.size()) * place_of_letter_gap)];
	type.word_gap = std::max((last_letter_gap[0] + last_letter_gap[1]) / 2.0, letter_gap + narrowest_blank);
	for (LineCuttingTree* line : lines)
		line->page_type = type;
}

double LineCuttingTree::get_space_threshold()
{
	if (!space_threshold)
		space_threshold = compute_space_threshold();
	return *space_threshold;
}

double LineCuttingTree::compute_space_threshold()
{
	constexpr double word_gap_factor = 0.6;
	const bool is_korean = language == common::LanguageTag::KOREAN;
	std::vector<double> distances = get_distances();
	if (distances.empty())
		return 0.0;
	log_distances("distance histogram at begining: ", "spaces", distances);
	const double min_distance = *std::max_element(distances.begin(), distances.end()) * (is_korean ? 0.125 : 0.25);
	std::erase_if(distances, [min_distance](double distance) { return distance < min_distance; });
	log_distances("distance histogram afer small values have been removed: ", "spaces two", distances);

	const double threshold = is_korean ? compute_korean_threshold(distances) : word_gap_factor * get_character_width();
	if (log) {
		log("std dev = ", standard_deviation(distances));
		log("mean = ", pairwise_mean(distances));
		log(is_korean ? "threshold (otsu) for korean = " : "threshold (otsu) = ", threshold);
	}
	return threshold;
}

// A line of one word has two classes of gaps all the same.
double LineCuttingTree::compute_korean_threshold(const std::vector<double>& distances) const
{
	constexpr double narrowest_blank = 0.33;         // in characters, of type that isn't set tightly
	constexpr double max_difference_from_page = 1.2; // as a factor
	const double threshold = threshold_between_classes(distances);
	if (!page_type)
		return std::max(threshold, narrowest_blank * get_character_width());
	const double threshold_of_page = page_type->word_gap * get_character_width(*page_type);
	return std::clamp(threshold, threshold_of_page, max_difference_from_page * threshold_of_page);
}

std::vector<double> LineCuttingTree::get_distances() const
{
	std::vector<double> distances;
	visit_all([&](std::int32_t node) {
		if (!nodes[node].is_leaf())
			distances.push_back(nodes[node].merge_distance);
	});
	return distances;
}

// Most characters are as wide as they are high.
double LineCuttingTree::get_character_width() const
{
	std::vector<double> square_widths;
	double max_width = 0.0;
	visit_all([&](std::int32_t node) {
		if (!nodes[node].is_leaf())
			return;
		const double width = nodes[node].representative_box.width();
		const double ratio = nodes[node].representative_box.height() / width;
		if (0.6 < ratio && ratio < 1.6)
			square_widths.push_back(width);
		max_width = std::max(max_width, width);
	});
	return square_widths.empty() ? max_width * 2.0 / 3.0 : pairwise_mean(square_widths);
}

double LineCuttingTree::get_character_width(const PageType& type) const
{
	constexpr double max_difference = 0.2;
	const double width = get_character_width();
	return std::abs(width / type.character_width - 1.0) < max_difference ? type.character_width : width;
}

void LineCuttingTree::log_distances(const char* heading, const char* title, const std::vector<double>& distances)
{
	log(heading);
	log(ValueHistogram{title, "distance", distances});
}

}
