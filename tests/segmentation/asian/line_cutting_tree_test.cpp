#include "segmentation/asian/one_level_segmentor.hpp"
#include "segmentation/asian/value_histogram.hpp"

#include <gtest/gtest.h>

#include <deque>
#include <sstream>
#include <vector>

namespace {

using common::LanguageTag;
using ocr_asian::ReadingOrder;
using ocr_asian::WordSegmentor;

struct Line
{
	const char* name;
	LanguageTag language;
	double atom_width;
	double atom_height;
	std::vector<double> gaps;
	double threshold;
	std::vector<std::size_t> atoms_of_words; // by word
};

void add_atoms(WordSegmentor& words, double width, double height, const std::vector<double>& gaps)
{
	double x = 0.0;
	std::int32_t atom = 0;
	words.create_leaf(atom, {width, height, 0.0, 0.0}, 10);
	for (const double gap : gaps) {
		x += width + gap;
		words.create_leaf(++atom, {x + width, height, x, 0.0}, 10);
	}
}

TEST(LineCuttingTree, CutsAtWordGaps)
{
	const Line lines[] = {
		{"Korean blanks", LanguageTag::KOREAN, 20, 20, {2, 2, 10, 12}, 6.6, {3, 1, 1}},
		{"narrow Korean blanks", LanguageTag::KOREAN, 20, 20, {4, 7, 4, 4}, 6.6, {2, 3}},
		{"one Korean word", LanguageTag::KOREAN, 20, 20, {4, 6, 4, 4}, 6.6, {5}},
		{"one distance for all", LanguageTag::KOREAN, 20, 20, {5, 5, 5}, 9.0, {4}},
		{"small gaps are dropped", LanguageTag::KOREAN, 20, 20, {1, 3, 40}, 72.0, {4}},
		{"Japanese, by the width", LanguageTag::JAPANESE, 20, 20, {2, 11, 12}, 12.0, {3, 1}},
		{"no square atoms", LanguageTag::JAPANESE, 10, 20, {2, 4, 3}, 4.0, {2, 2}},
		{"single atom", LanguageTag::KOREAN, 20, 20, {}, 0.0, {1}},
	};
	for (const Line& line : lines) {
		WordSegmentor words(ReadingOrder::left_to_right, line.language);
		add_atoms(words, line.atom_width, line.atom_height, line.gaps);
		words.cluster();
		ASSERT_EQ(words.get_cut().size(), 1u) << line.name;
		words.apply_cut();
		EXPECT_NEAR(words.get_space_threshold(), line.threshold, 1e-9) << line.name;
		std::vector<std::size_t> atoms_of_words;
		for (const std::int32_t word : words.get_cut())
			atoms_of_words.push_back(words.get_atoms(word).size());
		EXPECT_EQ(atoms_of_words, line.atoms_of_words) << line.name;
	}
}

TEST(LineCuttingTree, FewWideGapsDoNotHideTheBlanksOfAPage)
{
	std::deque<WordSegmentor> lines;
	std::vector<ocr_asian::LineCuttingTree*> trees;
	for (int i = 0; i < 10; ++i) {
		WordSegmentor& line = lines.emplace_back(ReadingOrder::left_to_right, LanguageTag::KOREAN);
		const double last_gap = i < 2 ? 300 : 7; // a speck far behind the text
		add_atoms(line, 20, 20, {2, 2, 7, 2, 2, 7, 2, last_gap});
		line.cluster();
		trees.push_back(&line);
	}
	ocr_asian::LineCuttingTree::compare_lines(trees);
	for (WordSegmentor& line : lines) {
		line.apply_cut();
		EXPECT_EQ(line.get_cut().size(), 4U);
	}
}

TEST(ValueHistogram, ValueOnAnEdgeCountsForTheLowerBar)
{
	std::ostringstream out;
	out << ocr_asian::ValueHistogram{"spaces", "distance", {0, 1, 2, 3, 4}};
	EXPECT_EQ(out.str(),
		"spaces\n"
		"                                                     5\n"
		"------------+----------------------------------------+---> nb elems\n"
		"            |\n"
		"from 0 to 1 |****************\n"
		"from 1 to 2 |********\n"
		"from 2 to 3 |********\n"
		"from 3 to 4 |********\n"
		"            |\n"
		"            V\n"
		"        distance\n");
}

}
