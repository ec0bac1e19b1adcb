#include "search/transducers/weights.hpp"

#include <algorithm>
#include <cmath>
#include <ostream>

namespace ocr {

namespace {

// Few pixels still count as this many in an average, but not in its divisor.
constexpr double min_pixel_weight = 5.0;

// Trained thresholds rest on counts of this precision.
double to_single_precision(double count)
{
	return static_cast<float>(count);
}

// Of two independent opinions about the same thing.
double fuse(double a, double b)
{
	const double both_right = a * b;
	const double sum = both_right + (1.0 - a) * (1.0 - b);
	return sum == 0.0 ? 0.0 : both_right / sum;
}

// `value` without its fraction once its point has moved by so many places.
std::int64_t shift_decimal_point(double value, std::int32_t places)
{
	constexpr std::int32_t greatest_exact_step = 300; // a double ends soon behind it
	if (places > greatest_exact_step)
		return shift_decimal_point(value * std::pow(10.0, greatest_exact_step), places - greatest_exact_step);
	return static_cast<std::int64_t>(value * std::pow(10.0, places));
}

}

AverageProba lift(const DecisionGraphWeight& weight)
{
	const double nb_pixels = to_single_precision(weight.nb_pixels);
	return {weight.value, nb_pixels, nb_pixels};
}

AverageProba extend(const AverageProba& a, const AverageProba& b)
{
	const double nb_pixels = a.nb_pixels + b.nb_pixels;
	const double weighted_sum = std::max(a.nb_pixels, min_pixel_weight) * a.value + std::max(b.nb_pixels, min_pixel_weight) * b.value;
	const double value = nb_pixels == 0.0 ? (a.value + b.value) * 0.5 : weighted_sum / nb_pixels;
	return {value, to_single_precision(nb_pixels), to_single_precision(a.real_nb_pixels + b.real_nb_pixels)};
}

AverageProba combine_with_model_weight(const AverageProba& weight, const AverageProba& model_weight)
{
	const double most = std::max(weight.nb_pixels, model_weight.nb_pixels);
	const double least = std::min(weight.nb_pixels, model_weight.nb_pixels);
	double value = fuse(weight.value, model_weight.value);
	if (least < most) {
		// Pixels that only one side has seen go by that side, but a model alone can't condemn.
		const double shared_part = least / most;
		const double other_part = (most - least) / most;
		if (weight.nb_pixels > model_weight.nb_pixels)
			value = weight.value * other_part + value * shared_part;
		else if (value > 2.0 * model_weight.value)
			value = 2.0 * model_weight.value * other_part + value * shared_part;
	}
	return {value, to_single_precision(most), to_single_precision(weight.real_nb_pixels)};
}

std::string write_double_scientific(double value)
{
	constexpr std::int32_t nb_digits = 16;

	if (value == 0.0)
		return "0";
	if (std::isnan(value))
		return "nan";
	if (value < 0.0)
		return "-" + write_double_scientific(-value);
	if (std::isinf(value))
		return "inf";

	auto exponent = static_cast<std::int32_t>(std::floor(std::log(value) / std::log(10.0)));
	std::string text = std::to_string(shift_decimal_point(value, nb_digits - 1 - exponent));
	exponent += static_cast<std::int32_t>(text.size()) - nb_digits; // beside a power of ten the logarithm may be one off
	text.resize(nb_digits, '0');
	text.insert(1, ".");
	if (exponent != 0)
		text += (exponent > 0 ? "e+" : "e") + std::to_string(exponent);
	return text;
}

std::string to_text(const DecisionGraphWeight& weight)
{
	return write_double_scientific(weight.value) + " ( nb pixels=" + std::to_string(weight.nb_pixels) + ")";
}

std::ostream& operator<<(std::ostream& out, const DecisionGraphWeight& weight)
{
	return out << to_text(weight);
}

std::ostream& operator<<(std::ostream& out, const AverageProba& weight)
{
	return out << write_double_scientific(weight.value) << " ( real nb pixels = " << weight.real_nb_pixels
			   << " nb pixels = " << weight.nb_pixels << ")";
}

}
