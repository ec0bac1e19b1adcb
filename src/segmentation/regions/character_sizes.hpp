#pragma once

#include "segmentation/segmented_text.hpp"

#include <vector>

namespace ocr_asian {

// The median, where each size counts as much as it measures: characters have several parts. Specks don't count.
double find_usual_size(std::vector<double> sizes);

// How large the characters of a page are, in pixels. Most of them reach nearly from one side of their square to the other.
class CharacterSizes
{
public:
	CharacterSizes(const AsianBasicSegmentedText& text, const AtomList& atoms);

	double of_page() const { return usual_size; }
	double near(common::BasicPoint<double> point) const; // the usual size, or less where the print is smaller

private:
	std::size_t get_square(common::BasicPoint<double> point) const;

	double usual_size;
	double square_size;
	std::size_t nb_columns = 0;
	std::vector<double> sizes; // of each square of the page
};

}
