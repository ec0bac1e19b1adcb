#include "segmentation/asian/density_tree.hpp"

#include "foundation/geometry/extent.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

namespace ocr_asian {

namespace {

using common::Box;
using common::Extent;

// Part of all pixels, out of a cluster's place.
struct WeightedExtent
{
	double weight;
	Extent extent;
};

// The extent whose even filling has the mean and the variance of both together.
Extent mix(const WeightedExtent& a, const WeightedExtent& b)
{
	const double middle = a.weight * a.extent.middle() + b.weight * b.extent.middle();
	const auto spread = [middle](const WeightedExtent& part) {
		const double length = part.extent.length();
		const double offset = part.extent.middle() - middle;
		return part.weight * (length * length / 4.0 + 3.0 * offset * offset);
	};
	const double reach = std::sqrt(spread(a) + spread(b));
	return {middle - reach, middle + reach};
}

Box mix_boxes(const ClusterNode& a, const ClusterNode& b)
{
	const double nb_pixels = a.nb_pixels + b.nb_pixels;
	const double weight_a = a.nb_pixels / nb_pixels;
	const double weight_b = b.nb_pixels / nb_pixels;
	const Extent x = mix({weight_a, horizontal_extent(a.representative_box)}, {weight_b, horizontal_extent(b.representative_box)});
	const Extent y = mix({weight_a, vertical_extent(a.representative_box)}, {weight_b, vertical_extent(b.representative_box)});
	return {x.last, y.last, x.first, y.first};
}

// The part of the way to the other box that lies between them.
Box stretch_to(Box box, const Box& other)
{
	box.right = std::max(box.right, other.left);
	box.bottom = std::max(box.bottom, other.top);
	box.left = std::min(box.left, other.right);
	box.top = std::min(box.top, other.bottom);
	return box;
}

}

DensityTree::DensityTree(common::TextDirection text_direction, std::shared_ptr<const common::FastPowerFunction> power_function) :
	direction(text_direction), fast_power_function(std::move(power_function))
{}

std::int32_t DensityTree::merge(std::int32_t first, std::int32_t second)
{
	return add_merged(first, second, mix_boxes(nodes[first], nodes[second]), distance(first, second));
}

double DensityTree::density(std::int32_t node) const
{
	const Box& box = nodes[node].bounding_box;
	return nodes[node].nb_pixels / (box.width() * box.height());
}

double DensityTree::distance(std::int32_t from, std::int32_t to) const
{
	return between(get_measures(from), get_measures(to));
}

common::ClusterMeasures DensityTree::get_measures(std::int32_t node) const
{
	return {nodes[node].representative_box, nodes[node].nb_pixels, nodes[node].merge_distance};
}

double DensityTree::between(const common::ClusterMeasures& from, const common::ClusterMeasures& to) const
{
	return inverse_density(from.nb_pixels + to.nb_pixels, stretched_area(united(from.box, to.box)));
}

// The smallest joint box, with the most pixels.
double DensityTree::lower_bound(const common::ClusterMeasures& from, const common::ClusterMeasures& to) const
{
	return inverse_density(from.nb_pixels + to.nb_pixels, stretched_area(stretch_to(from.box, to.box)));
}

double DensityTree::stretched_area(const Box& box) const
{
	constexpr double max_ratio_of_line = 0.6; // height to width
	constexpr double min_ratio_of_column = 1.0;
	const double width = box.width();
	const double height = box.height();
	if (width == 0.0)
		return 0.0;
	return is_vertical() ? width * std::max(height, min_ratio_of_column * width) : height * std::max(width, height / max_ratio_of_line);
}

}
