#include "foundation/geometry/quad_tree.hpp"

#include <gtest/gtest.h>

#include <random>

namespace common {
namespace {

struct BoxOfNumber
{
	const std::vector<Box>* boxes;
	Box operator()(std::size_t number) const { return (*boxes)[number]; }
};

using NumberTree = QuadTree<std::size_t, BoxOfNumber>;

constexpr Box page{1000, 700, 0, 0};

// Some stick out of the page, some are points.
Box random_box(std::mt19937& random)
{
	const auto whole_number = [&](int most) { return static_cast<double>(std::uniform_int_distribution(0, most)(random)); };
	const double left = whole_number(990);
	const double top = whole_number(690);
	return {left + whole_number(40), top + whole_number(40), left, top};
}

std::vector<std::size_t> sorted(std::vector<std::size_t> numbers)
{
	std::ranges::sort(numbers);
	return numbers;
}

void expect_right_answers(const NumberTree& tree, const std::vector<Box>& boxes, const std::vector<bool>& is_in, std::mt19937& random)
{
	const Box question = random_box(random);
	std::vector<std::size_t> intersecting;
	std::vector<std::size_t> contained;
	double least_gap = std::numeric_limits<double>::infinity();
	for (std::size_t i = 0; i < boxes.size(); ++i) {
		if (!is_in[i])
			continue;
		if (overlap(boxes[i], question))
			intersecting.push_back(i);
		if (is_inside(boxes[i], question))
			contained.push_back(i);
		least_gap = std::min(least_gap, compute_gap(boxes[i], question));
	}
	EXPECT_EQ(sorted(tree.find_intersecting(question)), intersecting);
	if (overlap(question, page)) {
		EXPECT_EQ(sorted(tree.find_contained(question)), contained);
	}
	const auto nearest = tree.nearest(question);
	ASSERT_TRUE(nearest);
	EXPECT_EQ(nearest->distance, least_gap);
	EXPECT_EQ(compute_gap(boxes[nearest->element], question), least_gap);
}

TEST(QuadTree, AnswersAsAListDoes)
{
	std::mt19937 random(1);
	std::vector<Box> boxes(400);
	std::ranges::generate(boxes, [&] { return random_box(random); });
	std::vector<bool> is_in(boxes.size());
	NumberTree tree(page, {&boxes});
	for (int step = 0; step < 4000; ++step) {
		const std::size_t number = random() % boxes.size();
		if (is_in[number]) {
			EXPECT_TRUE(tree.remove(number));
		} else {
			tree.insert(number);
		}
		is_in[number] = !is_in[number];
		if (step % 500 == 499) {
			std::ranges::generate(boxes, [&] { return random_box(random); });
			tree.rehome();
		}
		if (step > 0)
			expect_right_answers(tree, boxes, is_in, random);
	}
	EXPECT_EQ(tree.count(), static_cast<std::size_t>(std::ranges::count(is_in, true)));
}

// Steps that merge what they find depend on the order.
TEST(QuadTree, AnswersFromTheTopDown)
{
	// Ten on the left, then one over the middle: the left ones move down, and the last one takes each free place.
	std::vector<Box> boxes(11);
	for (std::size_t i = 0; i < 10; ++i)
		boxes[i] = {static_cast<double>(i) + 1, 1, static_cast<double>(i), 0};
	boxes[10] = {600, 1, 400, 0};
	NumberTree tree(page, {&boxes});
	for (std::size_t i = 0; i < boxes.size(); ++i)
		tree.insert(i);
	EXPECT_EQ(tree.find_intersecting(page), (std::vector<std::size_t>{10, 0, 1, 9, 8, 7, 6, 5, 4, 3, 2}));
	EXPECT_TRUE(tree.remove(3)); // now all fit into one part
	EXPECT_EQ(tree.find_intersecting(page), (std::vector<std::size_t>{10, 0, 1, 9, 8, 7, 6, 5, 4, 2}));
}

TEST(QuadTree, HoldsAnyNumberOfPointsAtOnePlace)
{
	std::vector<Box> boxes(100, Box{5, 5, 5, 5});
	NumberTree tree(page, {&boxes});
	for (std::size_t i = 0; i < boxes.size(); ++i)
		tree.insert(i);
	EXPECT_EQ(tree.count(), boxes.size());
	EXPECT_EQ(tree.nearest({20, 20, 15, 15})->distance, 20);
}

TEST(QuadTree, LeavesOutWhatIsUnreachable)
{
	const QuadTree<Box> empty(page);
	EXPECT_FALSE(empty.nearest({1, 1, 0, 0}));

	QuadTree<Box> tree(page);
	tree.insert({2, 2, 1, 1});
	tree.insert({30, 30, 20, 20});
	const auto gap_to_large_one = [](const Box& box) {
		return box.width() < 5 ? std::numeric_limits<double>::infinity() : compute_gap(box, {1, 1, 0, 0});
	};
	EXPECT_EQ(tree.nearest({1, 1, 0, 0}, gap_to_large_one)->element, (Box{30, 30, 20, 20}));
}

}
}
