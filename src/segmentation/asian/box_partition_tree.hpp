#pragma once

#include "segmentation/asian/directed_distance.hpp"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace common {

// Finds the nearest cluster. A rectangle is halved again and again; a cluster belongs to the part where the middle of its box
// lies. Each part knows what its clusters can reach, so that a search looks into few of them, however unlike the clusters are.
template <DirectedDistance Tree>
class BoxPartitionTree
{
public:
	struct Nearest
	{
		double distance;
		std::int32_t cluster;
	};

	BoxPartitionTree(const Tree& cluster_tree, const BasicBox<double>& box) : clusters(cluster_tree), root{box} {}

	void insert(std::int32_t cluster) { insert(root, cluster); }
	bool remove(std::int32_t cluster) { return remove(root, cluster); } // false: it wasn't there

	std::optional<Nearest> find_nearest(std::int32_t from); // none in an empty tree

private:
	struct Part
	{
		BasicBox<double> box;
		std::optional<ClusterGroup> group{};           // all clusters of the part; none when it is empty
		std::unique_ptr<std::array<Part, 2>> halves{}; // upper and lower, or left and right
		std::vector<std::int32_t> clusters{};          // of a part that isn't halved

		void add(const ClusterGroup& added) { group = group ? united(*group, added) : added; }
	};

	// A part that a search still has to look into.
	struct OpenPart
	{
		const Part* part;
		double bound;
	};

	static constexpr std::size_t max_clusters = 8; // of a part that isn't halved

	static bool is_halved_in_height(const BasicBox<double>& box) { return box.width() < box.height(); }
	static BasicPoint<double> get_middle(const BasicBox<double>& box)
	{
		return {(box.left + box.right) * 0.5, (box.top + box.bottom) * 0.5};
	}
	Part& find_half(const Part& part, std::int32_t cluster) const;
	void insert(Part& root_part, std::int32_t cluster);
	void halve(Part& part);
	bool remove(Part& part, std::int32_t cluster);
	static void join_small_halves(Part& part);
	void renew_group(Part& part) const;

	void search_clusters(const Part& part, std::int32_t from, Nearest& nearest) const;
	void open_halves(const Part& part, std::int32_t from);
	OpenPart measure(const Part& part, std::int32_t from) const;

	const Tree& clusters;
	Part root;
	std::vector<OpenPart> open; // the nearest one last; a member to keep its memory
};

template <DirectedDistance Tree>
typename BoxPartitionTree<Tree>::Part& BoxPartitionTree<Tree>::find_half(const Part& part, std::int32_t cluster) const
{
	const BasicPoint<double> place = get_middle(clusters.get_group(cluster).box);
	const BasicPoint<double> border = get_middle(part.box);
	const bool is_in_first = is_halved_in_height(part.box) ? place.y < border.y : place.x < border.x;
	return (*part.halves)[is_in_first ? 0 : 1];
}

template <DirectedDistance Tree>
void BoxPartitionTree<Tree>::insert(Part& root_part, std::int32_t cluster)
{
	constexpr double min_size = 2.0; // more clusters may share a smaller place
	const ClusterGroup group = clusters.get_group(cluster);
	Part* part = &root_part;
	part->add(group);
	while (part->halves != nullptr) {
		part = &find_half(*part, cluster);
		part->add(group);
	}
	part->clusters.push_back(cluster);
	if (part->clusters.size() > max_clusters && std::max(part->box.width(), part->box.height()) >= min_size)
		halve(*part);
}

template <DirectedDistance Tree>
void BoxPartitionTree<Tree>::halve(Part& part)
{
	const BasicPoint<double> border = get_middle(part.box);
	BasicBox<double> first = part.box;
	BasicBox<double> second = part.box;
	if (is_halved_in_height(part.box))
		first.bottom = second.top = border.y;
	else
		first.right = second.left = border.x;
	part.halves.reset(new std::array<Part, 2>{Part{first}, Part{second}});
	for (const std::int32_t cluster : std::exchange(part.clusters, {}))
		insert(find_half(part, cluster), cluster);
}

template <DirectedDistance Tree>
bool BoxPartitionTree<Tree>::remove(Part& part, std::int32_t cluster)
{
	if (part.halves != nullptr) {
		if (!remove(find_half(part, cluster), cluster))
			return false;
		join_small_halves(part);
	} else if (std::erase(part.clusters, cluster) == 0)
		return false;
	renew_group(part);
	return true;
}

template <DirectedDistance Tree>
void BoxPartitionTree<Tree>::join_small_halves(Part& part)
{
	auto& [first, second] = *part.halves;
	if (first.halves != nullptr || second.halves != nullptr || first.clusters.size() + second.clusters.size() > max_clusters / 2)
		return;
	part.clusters = std::move(first.clusters);
	part.clusters.insert(part.clusters.end(), second.clusters.begin(), second.clusters.end());
	part.halves.reset();
}

template <DirectedDistance Tree>
void BoxPartitionTree<Tree>::renew_group(Part& part) const
{
	part.group.reset();
	for (const std::int32_t cluster : part.clusters)
		part.add(clusters.get_group(cluster));
	if (part.halves == nullptr)
		return;
	for (const Part& half : *part.halves) {
		if (half.group)
			part.add(*half.group);
	}
}

template <DirectedDistance Tree>
std::optional<typename BoxPartitionTree<Tree>::Nearest> BoxPartitionTree<Tree>::find_nearest(std::int32_t from)
{
	Nearest nearest = {std::numeric_limits<double>::infinity(), -1};
	open.push_back(measure(root, from));
	while (!open.empty()) {
		const auto [part, bound] = open.back();
		open.pop_back();
		if (bound >= nearest.distance)
			continue;
		if (part->halves != nullptr)
			open_halves(*part, from);
		else
			search_clusters(*part, from, nearest);
	}
	return nearest.cluster < 0 ? std::nullopt : std::optional(nearest);
}

template <DirectedDistance Tree>
void BoxPartitionTree<Tree>::search_clusters(const Part& part, std::int32_t from, Nearest& nearest) const
{
	for (const std::int32_t cluster : part.clusters) {
		const double distance = clusters.distance(from, cluster);
		if (distance <= nearest.distance)
			nearest = {distance, cluster};
	}
}

template <DirectedDistance Tree>
void BoxPartitionTree<Tree>::open_halves(const Part& part, std::int32_t from)
{
	OpenPart nearer = measure((*part.halves)[0], from);
	OpenPart farther = measure((*part.halves)[1], from);
	if (farther.bound < nearer.bound)
		std::swap(nearer, farther);
	open.push_back(farther);
	open.push_back(nearer);
}

template <DirectedDistance Tree>
typename BoxPartitionTree<Tree>::OpenPart BoxPartitionTree<Tree>::measure(const Part& part, std::int32_t from) const
{
	return {&part, part.group ? clusters.lower_bound(from, *part.group) : std::numeric_limits<double>::infinity()};
}

}
