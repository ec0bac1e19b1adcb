#include "segmentation/lines/candidate_container.hpp"

#include "segmentation/lines/line_statistics.hpp"
#include "tests/segmentation/lines/filled_container.hpp"

#include <gtest/gtest.h>

#include <algorithm>

namespace ocr_rnn {
namespace {

using common::TextDirection;
using test_support::draw_boxes;
using test_support::FilledContainer;
using test_support::Picture;

std::vector<std::int32_t> ids_of(const std::vector<TextElementCandidate*>& candidates)
{
	std::vector<std::int32_t> ids;
	std::ranges::transform(candidates, std::back_inserter(ids), &TextElementCandidate::id);
	return ids;
}

// A candidate whose box changes while it is in a list would stay in the tree for ever.
void expect_trees_match_lists(TextElementCandidateContainer& container)
{
	for (const Category category : {Category::text, Category::images, Category::borders, Category::all}) {
		std::vector<TextElementCandidate*> in_tree = container.get_tree(category).find_intersecting(container.page_box);
		std::ranges::sort(in_tree, {}, &TextElementCandidate::id);
		EXPECT_EQ(in_tree, container.get_members(category));
	}
}

TEST(CandidateContainer, FindsEachLineAgainThroughMergesOfAPage)
{
	for (const BoxMode mode : {BoxMode::element, BoxMode::line, BoxMode::widened_line}) {
		test_support::TextPage page(1200, 800);
		page.fill(test_support::sample_text(common::LanguageTag::JAPANESE), {}, 100);
		FilledContainer container(page);
		container.set_box_mode(mode);
		for (TextElementCandidate& candidate : container.candidates) {
			if (!candidate.is_in(Category::text))
				continue;
			TextElementCandidate* line = &candidate;
			for (TextElementCandidate* const neighbour : container.get_tree(Category::text).find_intersecting(candidate.get_line_box())) {
				if (neighbour->id % 5 == 0 && neighbour != line && neighbour->is_head())
					container.move(Category::text, Category::images, *neighbour); // merging brings it back
				line = &container.merge_text_lines(neighbour->find_first(), *line);
			}
		}
		EXPECT_LT(container.get_members(Category::text).size(), container.candidates.size());
		expect_trees_match_lists(container);
		std::int32_t nb_elements = 0;
		for (const TextElementCandidate* const line : container.get_members(Category::text)) {
			EXPECT_TRUE(line->is_head());
			EXPECT_TRUE(line->is_sorted(TextDirection::horizontal));
			nb_elements += line->nb_elements();
		}
		EXPECT_EQ(nb_elements, container.candidates.size());
	}
}

TEST(CandidateContainer, MergesPicturesIntoText)
{
	FilledContainer container(Picture{"#..#..#..#"});
	TextElementCandidate& picture = container[2];
	picture.merge_lines(container[3], TextDirection::horizontal);
	container.remove(Category::text, container[3]);
	container.move(Category::text, Category::images, picture);
	TextElementCandidate& line = container.merge_text_lines(picture, container[0]);
	EXPECT_EQ(&line, &container[0]);
	EXPECT_EQ(line.nb_elements(), 3);
	EXPECT_TRUE(container.get_members(Category::images).empty());
	EXPECT_EQ(ids_of(container.get_members(Category::text)), (std::vector<std::int32_t>{0, 1}));
	EXPECT_EQ(&container.merge_text_lines(line, line), &line);
}

TEST(CandidateContainer, DetachesElements)
{
	FilledContainer container(Picture{"#..#..#"});
	container.set_box_mode(BoxMode::line);
	container.join({0, 1, 2});
	container.detach_from_line(container[0]);
	EXPECT_FALSE(container[0].is_in(Category::text));
	EXPECT_EQ(ids_of(container.get_members(Category::text)), (std::vector<std::int32_t>{1}));
	container.detach_from_line(container[2]);
	container.detach_from_line(container[1]);
	EXPECT_TRUE(container.get_members(Category::text).empty());
	expect_trees_match_lists(container);
}

TEST(CandidateContainer, ForgetsWhatIsInNoListAndNumbersOn)
{
	FilledContainer container(Picture{"#..#..#"});
	container.remove_candidate(container[1]);
	container.remove_dead_candidates();
	container.add_candidate(*container[0].component);
	EXPECT_EQ(ids_of(container.get_members(Category::all)), (std::vector<std::int32_t>{0, 2, 3}));
	expect_trees_match_lists(container);
}

TEST(CandidateContainer, SortsByEitherBox)
{
	FilledContainer container(draw_boxes(100, 100, {{10, 60, 5, 50}, {40, 20, 30, 10}, {60, 22, 50, 10}}));
	EXPECT_EQ(ids_of(container.list_by_element_box(Category::text)), (std::vector<std::int32_t>{0, 1, 2}));
	EXPECT_EQ(ids_of(container.list_by_line_box(Category::text)), (std::vector<std::int32_t>{2, 0, 1}));
	container.join({1, 2});
	EXPECT_EQ(ids_of(container.list_by_line_box(Category::text)), (std::vector<std::int32_t>{2, 0}));
}

TEST(CandidateContainer, WidensLines)
{
	FilledContainer container(draw_boxes(200, 100, {{110, 65, 80, 40}}));
	container.set_box_mode(BoxMode::widened_line);
	const CandidateTree& text = container.get_tree(Category::text);
	EXPECT_TRUE(text.any_intersecting({56, 50, 0, 45})); // 25 to the sides
	EXPECT_FALSE(text.any_intersecting({55, 50, 0, 45}));
	EXPECT_TRUE(text.any_intersecting({100, 38, 90, 0})); // 3 upwards
	EXPECT_FALSE(text.any_intersecting({100, 37, 90, 0}));
}

TEST(CandidateContainer, FindsTheNearestLineByItsNearestElement)
{
	FilledContainer container(draw_boxes(200, 100, {{10, 20, 0, 10}, {150, 20, 140, 10}, {110, 50, 100, 40}}));
	container.set_box_mode(BoxMode::line);
	TextElementCandidate& line = container.join({0, 1});
	const auto nearest = container.find_nearest_line({130, 20, 120, 10});
	ASSERT_TRUE(nearest);
	EXPECT_EQ(nearest->element, &line);
	EXPECT_EQ(nearest->distance, 10);
}

TEST(LineStatistics, TakeTheUpperMiddleOfTheGaps)
{
	FilledContainer lines(draw_boxes(300, 300,
		{{100, 10, 0, 0}, {100, 23, 0, 13}, {100, 42, 0, 32}, {100, 57, 0, 47}, {100, 74, 0, 64}, // 3, 9, 5 and 7 apart
			{100, 135, 0, 125},                                                                   // more than five heights below
			{300, 12, 91, 11}}));                                                                 // over less than a tenth
	EXPECT_EQ(compute_distance_between_lines(lines), 7);
	FilledContainer nothing(Picture{"...."});
	EXPECT_EQ(compute_distance_between_lines(nothing), 0);
	EXPECT_EQ(average_lines(nothing, 4).thickness, 0);
}

TEST(LineStatistics, AverageLongLinesOrAllWhenThereIsNone)
{
	FilledContainer container(draw_boxes(200, 100, {{10, 10, 0, 0}, {30, 10, 20, 0}, {50, 10, 40, 0}, {100, 80, 0, 60}}));
	const double letter = container[0].moments.thickness(TextDirection::horizontal);
	const double picture = container[3].moments.thickness(TextDirection::horizontal);
	container.join({0, 1, 2});
	const LineAverages of_long_ones = average_lines(container, 3);
	EXPECT_EQ(of_long_ones.nb_lines, 1);
	EXPECT_NEAR(of_long_ones.thickness, letter, 1e-9);
	EXPECT_NEAR(of_long_ones.element_pitch, 50 / 3.0, 1e-9);
	const LineAverages of_all = average_lines(container, 4);
	EXPECT_EQ(of_all.nb_lines, 2);
	EXPECT_NEAR(of_all.thickness, (letter + picture) / 2, 1e-9);
	EXPECT_NEAR(of_all.element_pitch, 150 / 4.0, 1e-9);
	EXPECT_NEAR(average_element_pitch(container[2], container.direction, 3), 50 / 3.0, 1e-9);
	EXPECT_NEAR(average_element_pitch(container[2], container.direction, 4), 0.8 * letter, 1e-9);
}

}
}
