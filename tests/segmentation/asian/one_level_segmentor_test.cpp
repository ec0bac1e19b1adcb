#include "segmentation/asian/one_level_segmentor.hpp"
#include "tests/segmentation/asian/box_at.hpp"
#include "tests/segmentation/asian/power_function.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace {

using common::Box;
using common::LanguageTag;
using common::TextDirection;
using ocr_asian::ReadingOrder;
using ocr_asian::WordSegmentor;
using ocr_asian::ZoneSegmentor;
using test_support::box_at;

using Ids = std::vector<std::int32_t>;

ZoneSegmentor make_zone(TextDirection direction = TextDirection::horizontal, bool from_right_to_left = true)
{
	static const auto power = test_support::make_inverse_power();
	return {direction, from_right_to_left, LanguageTag::JAPANESE, power};
}

std::int32_t add(ZoneSegmentor& zone, const Box& box)
{
	return zone.create_leaf(0, box, static_cast<std::int32_t>(box.width() * box.height() / 3.0) + 1);
}

// Characters of 30 pixels, two pixels apart.
void add_line(ZoneSegmentor& zone, double left, double top, int nb_characters, bool is_vertical = false)
{
	for (int i = 0; i < nb_characters; ++i)
		add(zone, is_vertical ? box_at(left, top + 32.0 * i, 30, 30) : box_at(left + 32.0 * i, top, 30, 30));
}

TEST(ReadingOrder, PrecedesAsTextIsRead)
{
	struct Case
	{
		ReadingOrder order;
		Box first;
		Box second;
	};
	const Case cases[] = {
		{ReadingOrder::top_to_bottom, box_at(200, 0, 100, 20), box_at(0, 40, 100, 20)}, // lines one below the other
		{ReadingOrder::top_to_bottom, box_at(0, 5, 100, 20), box_at(200, 0, 100, 20)},  // pieces of one line
		{ReadingOrder::right_to_left, box_at(100, 0, 20, 100), box_at(50, 0, 20, 100)}, // columns
		{ReadingOrder::right_to_left, box_at(5, 200, 20, 100), box_at(0, 0, 20, 100)},  // pieces of one column
		{ReadingOrder::left_to_right, box_at(50, 0, 20, 100), box_at(100, 0, 20, 100)},
		{ReadingOrder::left_to_right, box_at(5, 0, 20, 100), box_at(0, 200, 20, 100)},
	};
	for (const Case& test : cases) {
		WordSegmentor clusters(test.order, LanguageTag::JAPANESE);
		const std::int32_t second = clusters.create_leaf(0, test.second, 1);
		const std::int32_t first = clusters.create_leaf(1, test.first, 1);
		EXPECT_EQ(clusters.get_cut(), (Ids{first, second})) << test.first << " " << test.second;
	}
}

TEST(ReadingOrder, CentresAloneOrderWords)
{
	WordSegmentor words(ReadingOrder::left_to_right, LanguageTag::JAPANESE);
	words.order_by_centre_only = true;
	const std::int32_t upper = words.create_leaf(0, box_at(5, 0, 20, 20), 1);
	const std::int32_t lower = words.create_leaf(1, box_at(0, 40, 20, 20), 1);
	EXPECT_EQ(words.get_cut(), (Ids{lower, upper}));
}

TEST(ZoneSegmentor, FindsLinesAndColumns)
{
	for (const bool is_vertical : {false, true}) {
		ZoneSegmentor zone = make_zone(is_vertical ? TextDirection::vertical : TextDirection::horizontal);
		for (int line = 0; line < 5; ++line)
			add_line(zone, is_vertical ? 50.0 * line : 0.0, is_vertical ? 0.0 : 50.0 * line, 20, is_vertical);
		const std::int32_t speck = add(zone, box_at(320, 1000, 3, 3));
		zone.cluster();
		ASSERT_EQ(zone.get_cut().size(), 1u);
		zone.compute_best_cut();
		zone.apply_cut();
		EXPECT_TRUE(zone[speck].is_top && zone[speck].is_noise);
		zone.remove_noise_clusters();
		ASSERT_EQ(zone.get_cut().size(), 5u);
		for (const std::int32_t line : zone.get_cut())
			EXPECT_EQ(zone.get_atoms(line).size(), 20u);
	}
}

// A merged line gets the id of a cluster that was cut before.
TEST(ZoneSegmentor, MergedLineStaysWhole)
{
	ZoneSegmentor zone = make_zone();
	add_line(zone, 0, 0, 10);
	add_line(zone, 1000, 0, 10);
	add_line(zone, 0, 50, 42);
	zone.cluster();
	zone.compute_best_cut();
	zone.apply_cut();
	ASSERT_EQ(zone.get_cut().size(), 3u);
	zone.merge_overlapping_lines();
	ASSERT_EQ(zone.get_cut().size(), 2u);
	zone.apply_cut();
	EXPECT_EQ(zone.get_cut().size(), 2u);
}

TEST(ZoneSegmentor, CostsOfAPageWithoutText)
{
	ZoneSegmentor zone = make_zone();
	EXPECT_EQ(zone.compute_best_cut(), 0.0);
	EXPECT_EQ(zone.compute_text_orientation_score({}), 1.0);
	for (int i = 0; i < 20; ++i)
		add(zone, box_at(13.0 * i, 7.0 * i, 2, 2));
	zone.cluster();
	EXPECT_EQ(zone.compute_best_cut(), 1.0);
	zone.apply_cut();
	EXPECT_EQ(zone.compute_text_orientation_score(zone.get_cut()), 1.0);
}

// A chain of merges, as on a halftone page: as deep as it has atoms.
TEST(ZoneSegmentor, DeepTreeNeedsNoStack)
{
	ZoneSegmentor zone = make_zone();
	std::int32_t chain = add(zone, box_at(0, 0, 10, 10));
	for (int i = 1; i < 100000; ++i)
		chain = zone.merge(chain, add(zone, box_at(12.0 * (i % 300), 12.0 * std::floor(i / 300.0), 10, 10)));
	EXPECT_EQ(zone.get_atoms(chain).size(), 100000u);
	zone.compute_best_cut();
	zone.apply_cut();
	zone.remove_noise_clusters();
	EXPECT_FALSE(zone.get_cut().empty());
}

struct Pieces
{
	const char* name;
	TextDirection direction;
	std::vector<Box> boxes;
	std::size_t nb_after_adjacent;
	std::size_t nb_after_overlapping;
	std::size_t nb_with_korean;
};

TEST(ZoneSegmentor, MergesPiecesOfLines)
{
	constexpr auto horizontal = TextDirection::horizontal;
	constexpr auto vertical = TextDirection::vertical;
	const Pieces cases[] = {
		{"a narrow gap", horizontal, {box_at(0, 0, 300, 30), box_at(350, 4, 300, 30)}, 1, 1, 1},
		{"a gap of more than three heights", horizontal, {box_at(0, 0, 300, 30), box_at(400, 4, 300, 30)}, 2, 1, 1},
		{"two lines", horizontal, {box_at(0, 0, 300, 30), box_at(0, 40, 300, 30)}, 2, 2, 2},
		{"upper and lower part of a character", horizontal, {box_at(0, 0, 30, 12), box_at(2, 16, 28, 12)}, 1, 1, 1},
		{"the same of a column", vertical, {box_at(0, 0, 30, 12), box_at(2, 16, 28, 12)}, 1, 1, 1},
		{"wide letters of a syllable", horizontal, {box_at(0, 0, 60, 12), box_at(50, 15, 60, 12)}, 2, 2, 1},
		{"two columns", vertical, {box_at(0, 0, 30, 300), box_at(40, 0, 30, 300)}, 2, 2, 2},
		{"pieces of a column", vertical, {box_at(0, 0, 30, 300), box_at(4, 400, 30, 300)}, 2, 1, 1},
	};
	for (const Pieces& pieces : cases) {
		ZoneSegmentor zone = make_zone(pieces.direction);
		for (const Box& box : pieces.boxes)
			add(zone, box);
		zone.merge_adjacent_lines();
		EXPECT_EQ(zone.get_cut().size(), pieces.nb_after_adjacent) << pieces.name;
		zone.merge_overlapping_lines();
		EXPECT_EQ(zone.get_cut().size(), pieces.nb_after_overlapping) << pieces.name;
		zone.join_korean_syllables = true;
		zone.merge_overlapping_lines();
		EXPECT_EQ(zone.get_cut().size(), pieces.nb_with_korean) << pieces.name;
	}
}

TEST(ZoneSegmentor, DropCapitalStaysApart)
{
	ZoneSegmentor zone = make_zone();
	const std::int32_t capital = add(zone, box_at(0, 20, 100, 100));
	for (const double top : {10.0, 52.0, 94.0})
		add(zone, box_at(110, top, 600, 30));
	add(zone, box_at(0, 140, 710, 30));
	zone.merge_overlapping_lines();
	EXPECT_EQ(zone.get_cut().size(), 5u);
	EXPECT_TRUE(zone[capital].is_separate);
}

}
