#pragma once

#include <cstdint>
#include <iosfwd>
#include <string>

namespace ocr {

// How well an arc reads its pixels; greater is better. In a language model 0.5 means no opinion.
struct DecisionGraphWeight
{
	double value = 0.0;
	std::int32_t nb_pixels = 0;

	bool operator==(const DecisionGraphWeight&) const = default;
};

// Of the end of a text. No line has the pixels to make up for one where it may not be.
constexpr DecisionGraphWeight weigh_end(bool may_end)
{
	return may_end ? DecisionGraphWeight{1.0, 0} : DecisionGraphWeight{0.0, 1'000'000};
}

// An average over pixels, along a path or over the models of a composition.
// Both operations below fill the two counts crosswise, each from the other.
struct AverageProba
{
	double value = 0.0;
	double real_nb_pixels = 0.0;
	double nb_pixels = 0.0;

	bool operator==(const AverageProba&) const = default;
};

AverageProba lift(const DecisionGraphWeight& weight);
AverageProba extend(const AverageProba& a, const AverageProba& b); // a path by an arc, or by what follows
AverageProba combine_with_model_weight(const AverageProba& weight, const AverageProba& model_weight);

// Strictly. `nb_pixels` takes no part.
constexpr bool is_better(const AverageProba& a, const AverageProba& b)
{
	return a.value > b.value || (a.value == b.value && a.real_nb_pixels > b.real_nb_pixels);
}

std::string write_double_scientific(double value); // 16 digits: 5.000000000000000e-1
std::string to_text(const DecisionGraphWeight& weight);
std::ostream& operator<<(std::ostream& out, const DecisionGraphWeight& weight); // the same text
std::ostream& operator<<(std::ostream& out, const AverageProba& weight);

}
