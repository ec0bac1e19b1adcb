#include "segmentation/lines/line_proba.hpp"

#include "tests/segmentation/lines/drawn_page.hpp"

#include <gtest/gtest.h>

#include <string>

namespace ocr_rnn {
namespace {

using test_support::Boxes;
using test_support::draw_letters;
using test_support::DrawnPage;

constexpr double thickness = 21.6; // of letters 30 high

double proba_of(const Boxes& letters, bool intersecting = false, const ExpectedLine& expected = {0, thickness}, const Writing& writing = {})
{
	DrawnPage page({{letters}});
	return computeProbaOfLine(page[letters.front()], intersecting, expected, writing, {});
}

TEST(LineProba, GrowsWithTheLine)
{
	struct Case
	{
		std::int32_t nb_letters;
		double apart;
		double in_picture;
		double arabic_in_picture;
	};
	for (const Case& test : {Case{1, 0.8, 0.1, 0.5}, Case{2, 0.8, 0.5, 0.8}, Case{4, 0.9, 0.8, 0.8}, Case{8, 0.99, 0.99, 0.99}}) {
		Boxes letters = draw_letters(100, 100, test.nb_letters);
		for (std::size_t i = 0; i < letters.size(); ++i) // closer together than a third of their height
			letters[i] = moved(letters[i], -14 * static_cast<std::int32_t>(i), 0);
		EXPECT_NEAR(proba_of(letters), test.apart, 1e-9);
		EXPECT_NEAR(proba_of(letters, true), test.in_picture, 1e-9);
		EXPECT_NEAR(proba_of(letters, true, {0, thickness}, {Alphabet::arabic}), test.arabic_in_picture, 1e-9);
	}
}

TEST(LineProba, SinksWithEachSymptom)
{
	const auto draw_close = [](std::int32_t step, std::int32_t width, std::int32_t height, std::int32_t down = 0) {
		Boxes letters;
		for (std::int32_t i = 0; i < 10; ++i)
			letters.push_back({100 + step * i + width, 100 + height + down * i, 100 + step * i, 100 + down * i});
		return letters;
	};
	Boxes marks = draw_close(6, 3, 4);
	for (const std::size_t i : {0, 3, 4, 7, 8})
		marks[i] = moved(marks[i], 0, 40);
	struct Case
	{
		std::string name;
		Boxes letters;
		double factor;
		ExpectedLine expected{0, thickness};
	};
	const std::vector<Case> cases = {
		{"as expected", draw_close(6, 3, 30), 1},
		{"skew", draw_close(10, 3, 30, 5), 0.5},
		{"expected skew", draw_close(10, 3, 30, 5), 1, {0.5, thickness}},
		{"wide spaces", draw_close(3 + 30, 3, 30), 1 - (30 / 21.64 - 0.35) * 0.25},
		{"half as thick as others", draw_close(6, 3, 30), 0.8, {0, 2.1 * thickness}},
		{"very small", draw_close(4, 3, 6), 0.8 * 0.7 * 0.7 * 0.7 * 0.7, {0, 4.4 * 4.27}},        // each limit costs the same
		{"small marks above and below one another", marks, 0.96 * 4 / (50 / 3.5) * 0.5, {0, 50}}, // a little skewed, too
		{"thick strokes", draw_close(16, 14, 30), 0.5},
		{"very thick strokes", draw_close(22, 20, 30), 0.4},
	};
	for (const auto& [name, letters, factor, expected] : cases)
		EXPECT_NEAR(proba_of(letters, false, expected), 0.99 * factor, 0.005) << name;
}

}
}
