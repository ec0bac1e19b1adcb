#include "segmentation/asian/bounding_box_tree.hpp"
#include "segmentation/asian/box_partition_tree.hpp"
#include "segmentation/asian/density_tree.hpp"
#include "tests/segmentation/asian/box_at.hpp"
#include "tests/segmentation/asian/power_function.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

using common::Box;
using ocr_asian::BoundingBoxTree;
using ocr_asian::DensityTree;
using test_support::box_at;

using Ids = std::vector<std::int32_t>;

TEST(DensityTree, ClusterStandsWhereItsPixelsAre)
{
	DensityTree tree(common::TextDirection::horizontal, test_support::make_inverse_power());
	const std::int32_t first = tree.create_leaf(7, box_at(0, 0), 100);
	const std::int32_t second = tree.create_leaf(8, box_at(90, 0), 100);
	const std::int32_t merged = tree.merge(first, second);

	const Box& box = tree[merged].representative_box;
	EXPECT_NEAR(box.left, 50.0 - std::sqrt(25.0 + 3.0 * 45.0 * 45.0), 1e-9); // outside the page
	EXPECT_NEAR(box.right, 100.0 - box.left, 1e-9);
	EXPECT_DOUBLE_EQ(box.top, 0.0);
	EXPECT_DOUBLE_EQ(box.bottom, 10.0);
	EXPECT_EQ(tree[merged].bounding_box, box_at(0, 0, 100, 10));
	EXPECT_EQ(tree.get_atoms(merged), (Ids{7, 8}));
}

TEST(DensityTree, ClustersGrowAlongTheText)
{
	for (const bool in_lines : {true, false}) {
		DensityTree tree(
			in_lines ? common::TextDirection::horizontal : common::TextDirection::vertical, test_support::make_inverse_power());
		const std::int32_t corner = tree.create_leaf(0, box_at(0, 0, 40, 40), 800);
		const std::int32_t right = tree.create_leaf(1, box_at(50, 0, 40, 40), 800);
		const std::int32_t below = tree.create_leaf(2, box_at(0, 50, 40, 40), 800);
		EXPECT_EQ(tree.distance(corner, right) < tree.distance(corner, below), in_lines);
	}
}

TEST(BoundingBoxTree, DistancesNeverFallTowardsTheTop)
{
	BoundingBoxTree tree;
	const std::int32_t a = tree.create_leaf(0, box_at(0, 0), 50);
	const std::int32_t b = tree.create_leaf(1, box_at(20, 2, 5, 10), 50);
	const std::int32_t c = tree.create_leaf(2, box_at(26, 0), 50);
	EXPECT_DOUBLE_EQ(tree.distance(a, b), 10.0);
	const std::int32_t merged = tree.merge(a, b);
	EXPECT_DOUBLE_EQ(tree.distance(merged, c), 10.0);
	EXPECT_DOUBLE_EQ(tree.distance(c, merged), 10.0);
}

TEST(BoundingBoxTree, HeavyPartStandsForBoth)
{
	BoundingBoxTree tree;
	const std::int32_t speck = tree.create_leaf(0, box_at(0, 0, 2, 2), 4);
	const std::int32_t character = tree.create_leaf(1, box_at(10, 0, 40, 40), 900);
	const std::int32_t merged = tree.merge(speck, character);
	EXPECT_EQ(tree[merged].representative_box, tree[character].bounding_box);
	EXPECT_TRUE(tree[speck].is_separate);
	EXPECT_FALSE(tree[character].is_separate);
}

TEST(ClusterTree, RemovedNodeSetsItsChildrenFree)
{
	BoundingBoxTree tree;
	const std::int32_t a = tree.create_leaf(0, box_at(0, 0), 50);
	const std::int32_t b = tree.create_leaf(1, box_at(20, 0), 50);
	const std::int32_t merged = tree.merge(a, b);
	EXPECT_EQ(tree.get_top_nodes(), Ids{merged});
	tree.remove_node(merged);
	EXPECT_EQ(tree.get_top_nodes(), (Ids{a, b}));
	EXPECT_EQ(tree.create_leaf(2, box_at(40, 0), 50), merged);
}

// Clusters come and go as they do while they are merged; the bounds must never hide the nearest one.
template <class Tree>
void expect_true_neighbours(Tree tree)
{
	const auto find_smallest_distance = [&tree](std::int32_t from, const Ids& clusters) {
		double smallest = INFINITY;
		for (const std::int32_t cluster : clusters)
			smallest = std::min(smallest, tree.distance(from, cluster));
		return smallest;
	};
	std::mt19937 random(3);
	const auto draw = [&random](std::uint32_t below) { return static_cast<double>(random() % below); };
	Ids present;
	common::BoxPartitionTree<Tree> places(tree, box_at(0, 0, 1020, 620));
	for (std::int32_t i = 0; i < 2000; ++i) {
		const auto nb_pixels = static_cast<std::int32_t>(1 + draw(400));
		const std::int32_t leaf = tree.create_leaf(i, box_at(draw(1000), draw(600), 1 + draw(20), 1 + draw(20)), nb_pixels);
		const auto nearest = places.find_nearest(leaf);
		ASSERT_EQ(nearest.has_value(), !present.empty());
		if (nearest) {
			ASSERT_EQ(nearest->distance, find_smallest_distance(leaf, present));
			ASSERT_EQ(nearest->distance, tree.distance(leaf, nearest->cluster));
		}
		places.insert(leaf);
		present.push_back(leaf);
		while (present.size() > 300 || (present.size() > 1 && i % 500 > 400)) {
			std::swap(present[random() % present.size()], present.back());
			ASSERT_TRUE(places.remove(present.back()));
			ASSERT_FALSE(places.remove(present.back()));
			present.pop_back();
		}
	}
}

TEST(BoxPartitionTree, FindsTheNearestCluster)
{
	expect_true_neighbours(BoundingBoxTree());
	expect_true_neighbours(DensityTree(common::TextDirection::horizontal, test_support::make_inverse_power()));
}

TEST(BoxPartitionTree, LastOfEquallyNearClustersWins)
{
	BoundingBoxTree tree;
	const std::int32_t middle = tree.create_leaf(0, box_at(50, 0), 50);
	const std::int32_t left = tree.create_leaf(1, box_at(30, 0), 50);
	const std::int32_t right = tree.create_leaf(2, box_at(70, 0), 50);
	common::BoxPartitionTree<BoundingBoxTree> places(tree, box_at(0, 0, 100, 10));
	places.insert(left);
	places.insert(right);
	EXPECT_EQ(places.find_nearest(middle)->cluster, right);
}

}
