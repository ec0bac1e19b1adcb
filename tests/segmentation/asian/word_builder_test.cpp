#include "segmentation/asian/word_builder.hpp"

#include "tests/support/pictures.hpp"

#include <gtest/gtest.h>

namespace {

using namespace test_support;
using common::Box;
using ocr_asian::AsianBasicSegmentedText;

using Ids = std::vector<std::int32_t>;

std::int32_t add_atom(AsianBasicSegmentedText& text, double left, double top, const Picture& rows)
{
	common::BasicImage image = make_bitonal(rows);
	const Box box{left + image.get_width(), top + image.get_height(), left, top};
	return text.atoms.add({.box = box, .image = std::move(image)});
}

// Every way through the blobs of the word, as the numbers of atoms of its blobs.
void collect_cuts(const AsianBasicSegmentedText& text, std::int32_t blob, const std::string& cut, std::vector<std::string>& cuts)
{
	if (blob == -1) {
		cuts.push_back(cut);
		return;
	}
	for (; blob != -1; blob = text.get_next_alternate_blob(blob))
		collect_cuts(text, text.get_next_blob(blob), cut + std::to_string(text.get_nb_atoms_of_blob(blob)), cuts);
}

TEST(WordBuilder, BlobsAreEveryWayToCutTheWord)
{
	struct Case
	{
		std::int32_t max_nb_atoms;
		double max_ratio;
		std::vector<std::string> cuts;
	};
	const Case cases[] = {
		{4, 3.0, {"111", "12", "21", "3"}},
		{4, 2.5, {"111", "12", "21"}}, // three are too wide, two never are
		{2, 0.1, {"111", "12", "21"}},
		{1, 3.0, {"111"}},
		{0, 3.0, {""}},
	};
	for (const Case& test : cases) {
		AsianBasicSegmentedText text;
		const Ids atoms{add_atom(text, 14, 5, {"##", "##"}), add_atom(text, 10, 5, {"##", "##"}), add_atom(text, 12, 5, {"##", "##"})};
		const std::int32_t word = build_word(text, atoms, -1, false, {test.max_nb_atoms, test.max_ratio});
		std::vector<std::string> cuts;
		collect_cuts(text, text.get_first_blob(word), "", cuts);
		EXPECT_EQ(cuts, test.cuts) << test.max_nb_atoms << " " << test.max_ratio;
	}
}

TEST(WordBuilder, ReadsAlongTheLine)
{
	for (const bool is_vertical : {false, true}) {
		AsianBasicSegmentedText text;
		const std::int32_t lower = add_atom(text, 10, 13, {"#"});
		const std::int32_t upper = add_atom(text, 12, 10, {"##", ".#"});
		const Ids order = is_vertical ? Ids{upper, lower} : Ids{lower, upper};
		const std::int32_t next_word = build_word(text, {lower}, -1, is_vertical, {});
		const std::int32_t word = build_word(text, {upper, lower}, next_word, is_vertical, {});
		EXPECT_EQ(text.get_next_word(word), next_word);
		EXPECT_EQ(text.get_word_box(word), (Box{14, 14, 10, 10}));
		EXPECT_EQ(to_picture(*text.get_word_image(word)), (Picture{"..##", "...#", "....", "#..."}));

		const std::int32_t first = text.get_first_blob(word);
		EXPECT_EQ(text.get_atom_of_blob(first, 0), order[0]);
		EXPECT_EQ(text.get_atom_of_blob(text.get_next_blob(first), 0), order[1]);
		const std::int32_t both = text.get_next_alternate_blob(first);
		EXPECT_EQ(text.blobs[static_cast<std::size_t>(both)].atoms, order);
		EXPECT_EQ(text.get_blob_nb_pixels(both), 4);
		EXPECT_EQ(to_picture(text.get_blob_image(both)), to_picture(*text.get_word_image(word)));
	}
}

}
