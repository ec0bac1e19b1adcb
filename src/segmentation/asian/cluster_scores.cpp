#include "segmentation/asian/cluster_scores.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <sstream>
#include <utility>

namespace ocr_asian {

namespace {

constexpr double min_tall_height = 8.0; // exclusive
constexpr double border_weight = 0.02;  // in the energy

// Below 1 when another cluster has the better ratio.
double compare_ratios(double own, double other)
{
	return other > own ? 2.0 / (other / own + 1.0) : 1.0;
}

}

ParagraphCuttingTree2::ParagraphCuttingTree2(common::TextDirection text_direction, common::LanguageTag text_language,
	std::shared_ptr<const common::FastPowerFunction> power_function) :
	DensityTree(text_direction, std::move(power_function)),
	language(text_language)
{}

void ParagraphCuttingTree2::compute_statistics()
{
	statistics = {};
	visit_all([this](std::int32_t id) {
		const ClusterNode& node = nodes[id];
		statistics.max_length = std::max(statistics.max_length, along(id).length());
		statistics.max_thickness = std::max(statistics.max_thickness, thickness(id));
		if (!node.is_leaf())
			return;
		const double height = node.representative_box.height();
		if (height > min_tall_height) {
			statistics.tall_height_sum += height;
			++statistics.nb_tall_leaves;
		}
		statistics.leaf_area_sum += node.representative_box.width() * height;
		statistics.leaf_pixel_sum += node.nb_pixels;
	});
}

double ParagraphCuttingTree2::score_cluster(std::int32_t node, std::int32_t parent, std::int32_t reference) const
{
	if (statistics.nb_tall_leaves == 0)
		return 0.0;
	const Terms terms = compute_terms(node, parent, reference);
	const double score = weigh(terms, {.good_density = 2.0, .far_from_brother = 2.0, .similar_to_brother = 1.0});
	return score * terms.height_close_to_expected * terms.height_big_enough;
}

double ParagraphCuttingTree2::score_cluster_with_brother(std::int32_t node, std::int32_t reference, std::int32_t brother) const
{
	constexpr double square_ratio = 0.85; // of thickness to length: about one character
	constexpr double lonely_atom_factor = 0.75;
	if (statistics.nb_tall_leaves == 0)
		return 0.0;
	const Terms terms = compute_terms_with_brother(node, reference, brother);
	double score = weigh(terms, {.good_density = 6.0, .far_from_brother = 4.0, .similar_to_brother = 3.0});
	const double flatness = thickness(node) / along(node).length();
	if (flatness > square_ratio)
		score /= std::sqrt(flatness + 0.15);
	score *= terms.height_close_to_expected * terms.height_big_enough;
	return nodes[node].is_leaf() && !nodes[node].is_marked ? score * lonely_atom_factor : score;
}

double ParagraphCuttingTree2::weigh(const Terms& terms, const Weights& weights)
{
	return 5.0 * terms.good_ratio + (5.0 * terms.better_ratio_than_children + 1.5 * terms.better_ratio_than_parent) +
		0.8 * terms.length_close_to_max + 2.0 * terms.height_close_to_best + weights.good_density * terms.good_density +
		weights.far_from_brother * terms.far_from_brother + weights.similar_to_brother * terms.similar_to_brother +
		16.0 / terms.energy.per_pixel;
}

ParagraphCuttingTree2::Terms ParagraphCuttingTree2::compute_common_terms(
	std::int32_t node, std::int32_t parent, std::int32_t reference) const
{
	return {
		.better_ratio_than_parent = better_ratio_than_parent(node, parent),
		.better_ratio_than_children = better_ratio_than_children(node),
		.good_ratio = good_ratio(node),
		.length_close_to_max = along(node).length() / statistics.max_length,
		.height_close_to_best = height_close_to_best(node, reference),
		.good_density = good_density(node),
		.energy = compute_energy(node),
		.height_close_to_expected = height_close_to_expected(node),
		.height_big_enough = height_big_enough_for_ocr(node),
	};
}

ParagraphCuttingTree2::Terms ParagraphCuttingTree2::compute_terms(std::int32_t node, std::int32_t parent, std::int32_t reference) const
{
	Terms terms = compute_common_terms(node, parent, reference);
	const std::int32_t brother = get_brother(node, parent);
	if (brother >= 0) {
		const double distance = std::abs(across(node).middle() - across(brother).middle());
		terms.far_from_brother = std::min(1.0, (4.0 * gap(across(node), across(brother)) + distance) / thickness(node));
		terms.similar_to_brother = similarity(node, brother);
	}
	return terms;
}

ParagraphCuttingTree2::Terms ParagraphCuttingTree2::compute_terms_with_brother(
	std::int32_t node, std::int32_t reference, std::int32_t brother) const
{
	Terms terms = compute_common_terms(node, -1, reference);
	if (brother >= 0) {
		const double distance = gap(across(node), across(brother));
		const double thicker = std::max(thickness(node), thickness(brother));
		terms.far_from_brother = distance > thicker ? thicker / distance : 1.0;
		terms.similar_to_brother = similarity(node, brother);
	}
	return terms;
}

std::int32_t ParagraphCuttingTree2::get_brother(std::int32_t node, std::int32_t parent) const
{
	if (parent < 0)
		return -1;
	return nodes[parent].first_child == node ? nodes[parent].second_child : nodes[parent].first_child;
}

double ParagraphCuttingTree2::ratio(std::int32_t node) const
{
	return thickness(node) == 0.0 ? 0.0 : along(node).length() / thickness(node);
}

double ParagraphCuttingTree2::expected_height() const
{
	if (statistics.nb_tall_leaves == 0)
		return 0.0;
	const double factor = language == common::LanguageTag::KOREAN ? 1.4 : 1.2;
	return statistics.tall_height_sum / statistics.nb_tall_leaves * factor;
}

double ParagraphCuttingTree2::better_ratio_than_parent(std::int32_t node, std::int32_t parent) const
{
	constexpr double clearly_thicker = 0.2;
	if (parent < 0)
		return 1.0;
	const double own = thickness(node);
	if (own == 0.0)
		return 0.0;
	return (thickness(parent) - own) / own > clearly_thicker ? 1.0 : compare_ratios(ratio(node), ratio(parent));
}

double ParagraphCuttingTree2::better_ratio_than_children(std::int32_t node) const
{
	constexpr double line_ratio = 3.0;
	if (nodes[node].is_leaf())
		return 1.0;
	const double worse = std::min(ratio(nodes[node].first_child), ratio(nodes[node].second_child));
	return worse > line_ratio ? compare_ratios(ratio(node), worse) : 1.0;
}

double ParagraphCuttingTree2::good_ratio(std::int32_t node) const
{
	const double own = ratio(node);
	return own == 0.0 ? 0.0 : 1.0 / ((is_vertical() ? 3.0 * 1.2 : 3.0) / own + 1.0);
}

double ParagraphCuttingTree2::height_close_to_best(std::int32_t node, std::int32_t reference) const
{
	const double best = reference < 0 ? expected_height() : nodes[reference].representative_box.height();
	const double quotient = nodes[node].representative_box.height() / best;
	return quotient > 1.0 ? 1.0 / quotient : quotient;
}

double ParagraphCuttingTree2::good_density(std::int32_t node) const
{
	const double low = 0.3 * statistics.leaf_density();
	const double high = 0.8 * statistics.leaf_density();
	const double own = density(node);
	if (own > high)
		return 1.0;
	return own < low ? 0.0 : (own - low) / (high - low);
}

double ParagraphCuttingTree2::similarity(std::int32_t node, std::int32_t brother) const
{
	const double own = thickness(node);
	const double other = thickness(brother);
	return 1.0 - std::abs(own - other) / (own + other);
}

ParagraphCuttingTree2::Energy ParagraphCuttingTree2::compute_energy(std::int32_t node) const
{
	constexpr double nb_added_leaves = 8.0; // of mean size, as white around the cluster
	const common::Box& box = nodes[node].representative_box;
	const double leaf_area = statistics.mean_leaf_area();
	const double nb_pixels = nodes[node].nb_pixels;
	const double padded_area = box.width() * box.height() + nb_added_leaves * leaf_area;
	Energy energy;
	energy.area_part = nb_pixels * (padded_area - nb_pixels) / padded_area;
	energy.border_part = std::sqrt(leaf_area) * 2.0 * (box.width() + box.height());
	energy.per_pixel = (energy.area_part + border_weight * energy.border_part) / nb_pixels;
	return energy;
}

double ParagraphCuttingTree2::height_close_to_expected(std::int32_t node) const
{
	if (statistics.nb_tall_leaves == 0)
		return 0.0;
	const double limit = 4.0 * expected_height();
	const double own = thickness(node);
	return own > limit ? (1.0 - 0.05 * own / statistics.max_thickness) * 0.5 : 1.0 - 0.15 * own / limit;
}

double ParagraphCuttingTree2::height_big_enough_for_ocr(std::int32_t node) const
{
	constexpr std::array<double, 9> factors = {0.0001, 0.001, 0.01, 0.1, 0.2, 0.4, 0.5, 0.6, 0.7}; // by whole pixels
	const double height = nodes[node].representative_box.height();
	return height < factors.size() ? factors.at(static_cast<std::size_t>(height)) : 1.0;
}

std::string ParagraphCuttingTree2::explain_cluster_score(std::int32_t node, std::int32_t parent, std::int32_t reference) const
{
	const Terms terms = compute_terms(node, parent, reference);
	return explain(node, terms, 3.0 * terms.good_density, " height close to expected height: result *= ");
}

std::string ParagraphCuttingTree2::explain_cluster_score_with_brother(std::int32_t node, std::int32_t reference, std::int32_t brother) const
{
	const Terms terms = compute_terms_with_brother(node, reference, brother);
	return explain(node, terms, terms.good_density, " height close to expected height : result *= ");
}

std::string ParagraphCuttingTree2::explain(
	std::int32_t node, const Terms& terms, double printed_density, const char* expected_height_label) const
{
	std::ostringstream text;
	text << "cluster box = " << nodes[node].bounding_box;
	text << " betterHeightWidthRatioThanParent = " << terms.better_ratio_than_parent;
	text << " betterHeightWidthRatioThanChildren = " << terms.better_ratio_than_children;
	text << " goodHeightWidthRatio = " << terms.good_ratio;
	text << " widthCloseToMaxWidth = " << terms.length_close_to_max;
	text << " heightCloseToBestHeight = " << terms.height_close_to_best;
	text << " goodDensity = " << printed_density;
	text << " (density =" << density(node) << " atom density = " << statistics.leaf_density() << ") ";
	text << " farFromBrother = " << terms.far_from_brother;
	text << " similarToBrother = " << terms.similar_to_brother;
	text << " mumfordhahEnergyPart1 = " << terms.energy.area_part;
	text << " mumfordShahEnergyPart2 = " << terms.energy.border_part;
	text << " mumfordShahEnergyScore " << 1.0 / terms.energy.per_pixel;
	text << " mumfordShahEnergyPerPixel = " << terms.energy.per_pixel;
	text << expected_height_label << terms.height_close_to_expected;
	if (terms.height_big_enough < 0.99999)
		text << " height big enough for ocr : result *= " << terms.height_big_enough;
	return text.str();
}

}
