#include "segmentation/lines/text_candidate.hpp"

#include "tests/segmentation/lines/filled_container.hpp"

#include <gtest/gtest.h>

namespace ocr_rnn {
namespace {

using common::TextDirection;
using test_support::draw_boxes;
using test_support::FilledContainer;
using test_support::Picture;

std::vector<std::int32_t> ids_of(const TextElementCandidate& head)
{
	std::vector<std::int32_t> ids;
	for (const TextElementCandidate* element = &head; element != nullptr; element = element->next)
		ids.push_back(element->id);
	return ids;
}

void expect_sound_line(TextElementCandidate& head)
{
	EXPECT_TRUE(head.is_head());
	for (TextElementCandidate* element = &head; element != nullptr; element = element->next) {
		EXPECT_EQ(&element->find_first(), &head);
		EXPECT_EQ(element->find_last().next, nullptr);
		EXPECT_TRUE(element->next == nullptr || element->next->previous == element);
	}
}

// What a line keeps of its moments, beside the sum of its elements.
void expect_fresh_moments(TextElementCandidate& head)
{
	LineMoments sum;
	for (const TextElementCandidate* element = &head; element != nullptr; element = element->next)
		sum.merge(element->moments);
	const LineMoments& kept = head.get_line_moments();
	EXPECT_EQ(kept.weight, sum.weight);
	EXPECT_NEAR(kept.center.x, sum.center.x, 1e-9);
	EXPECT_NEAR(kept.sxx, sum.sxx, 1e-6);
	EXPECT_EQ(kept.box.right, sum.box.right);
}

// Three pairs of dots, one above the other; ids go by rows.
const Picture pairs = {"#..#..#", ".......", "#..#..#"};

TEST(TextElementCandidate, AnInsertedElementGoesBeforeEqualOnesButNotBeforeTheHead)
{
	FilledContainer container(pairs);
	TextElementCandidate& upper = container.join({0, 1, 2});
	EXPECT_EQ(ids_of(upper), (std::vector<std::int32_t>{0, 1, 2}));
	TextElementCandidate& lower = container.join({5, 4, 3});
	expect_fresh_moments(upper);
	TextElementCandidate& line = upper.merge_lines(lower, TextDirection::horizontal);
	EXPECT_EQ(ids_of(line), (std::vector<std::int32_t>{0, 3, 4, 1, 5, 2}));
	expect_sound_line(line);
	expect_fresh_moments(line);
}

TEST(TextElementCandidate, SortsHalfByHalf)
{
	FilledContainer container(pairs);
	const auto chain = [&](const std::vector<std::int32_t>& ids) -> TextElementCandidate& {
		for (std::size_t i = 0; i < ids.size(); ++i) {
			container[ids[i]].previous = i == 0 ? nullptr : &container[ids[i - 1]];
			container[ids[i]].next = i + 1 == ids.size() ? nullptr : &container[ids[i + 1]];
		}
		return container[ids.front()];
	};
	struct Case
	{
		std::vector<std::int32_t> before;
		std::vector<std::int32_t> after;
	};
	const std::vector<Case> cases = {
		{{0, 1, 2}, {0, 1, 2}},
		{{2, 1, 0}, {0, 1, 2}},
		{{1, 0, 3, 4, 2}, {0, 3, 4, 1, 2}}, // 0 and 3 share a place, and 1 and 4
		{{0, 1, 3, 4, 2}, {0, 3, 4, 1, 2}},
	};
	for (const Case& test : cases) {
		TextElementCandidate& unsorted = chain(test.before);
		EXPECT_EQ(unsorted.is_sorted(TextDirection::horizontal), test.before == test.after);
		TextElementCandidate& sorted = unsorted.sort_line(TextDirection::horizontal);
		EXPECT_EQ(ids_of(sorted), test.after);
		expect_sound_line(sorted);
		expect_fresh_moments(sorted);
	}
}

TEST(TextElementCandidate, LeavesItsLine)
{
	for (const std::size_t id : {0, 1, 2}) {
		FilledContainer container(Picture{"#..#..#"});
		TextElementCandidate& line = container.join({0, 1, 2});
		expect_fresh_moments(line);
		TextElementCandidate& rest = container[id].remove_from_line();
		EXPECT_EQ(ids_of(rest), id == 0 ? (std::vector<std::int32_t>{1, 2}) : (std::vector<std::int32_t>{0, id == 1 ? 2 : 1}));
		for (TextElementCandidate* const head : {&rest, &container[id]}) {
			expect_sound_line(*head);
			expect_fresh_moments(*head);
		}
		EXPECT_EQ(&container[id].remove_from_line(), &container[id]);
	}
}

TEST(TextElementCandidate, NoiseStaysInTheLineButIsNotMeasured)
{
	// The speck in the middle lies above the letters.
	FilledContainer container(draw_boxes(60, 30, {{10, 30, 0, 10}, {40, 30, 30, 10}, {58, 30, 48, 10}, {22, 2, 20, 0}}));
	TextElementCandidate& speck = container[0];
	TextElementCandidate& line = container.join({0, 1, 2, 3});
	ASSERT_EQ(ids_of(line), (std::vector<std::int32_t>{1, 0, 2, 3}));
	EXPECT_EQ(line.get_line_box().top, 0);
	EXPECT_NEAR(line.average_space(TextDirection::horizontal), (10 + 8 + 8) / 3.0, 1e-9);

	speck.set_noise();
	EXPECT_EQ(line.nb_elements(), 3);
	EXPECT_EQ(line.nb_pixels(), 3 * 10 * 20);
	EXPECT_EQ(line.get_line_box(), (common::Box{58, 30, 0, 10}));
	EXPECT_EQ(line.get_elements_box(), (common::Box{58, 30, 0, 0}));
	EXPECT_EQ(line.average_space(TextDirection::horizontal), (20 + 8) / 2.0);
	EXPECT_EQ(line.find_gap_to({23, 1, 22, 0}), 0);

	container[2].set_noise();
	container[3].set_noise();
	EXPECT_TRUE(line.is_single_element_line());
	EXPECT_EQ(line.get_line_box(), line.get_box());
	EXPECT_FALSE(line.has_fresh_line_moments());
	line.set_line_as_noise();
	EXPECT_EQ(line.nb_elements(), 1); // the head always counts
	EXPECT_EQ(line.get_line_moments().weight, 0);
}

}
}
