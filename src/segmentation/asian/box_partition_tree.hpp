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

	BoxPartitionTree(const Tree& cluster_tree, const Box& box) : clusters(cluster_tree), root{box} {}

	void insert(std::int32_t cluster) { insert(root, {cluster, clusters.get_measures(cluster)}); }
	bool remove(std::int32_t cluster) { return remove(root, {cluster, clusters.get_measures(cluster)}); } // false: it wasn't there

	std::optional<Nearest> find_nearest(std::int32_t from); // none in an empty tree

private:
	// The measures are copies, which lie beside each other: a search reads many of them.
	struct Member
	{
		std::int32_t cluster;
		ClusterMeasures measures;
	};

	struct Part
	{
		Box box;
		std::optional<ClusterMeasures> measures{};     // of all its clusters; none when it is empty
		std::unique_ptr<std::array<Part, 2>> halves{}; // upper and lower, or left and right
		std::vector<Member> members{};                 // unless it is halved

		void add(const ClusterMeasures& added) { measures = measures ? united(*measures, added) : added; }
	};

	// A part that a search still has to look into.
	struct OpenPart
	{
		const Part* part;
		double bound;
	};

	static constexpr std::size_t max_members = 8; // of a part that isn't halved

	static bool is_halved_in_height(const Box& box) { return box.width() < box.height(); }
	static Part& find_half(const Part& part, const Member& member);
	static void insert(Part& root_part, const Member& member);
	static void halve(Part& part);
	static bool remove(Part& part, const Member& member);
	static void join_small_halves(Part& part);
	static void renew_measures(Part& part);

	void search_members(const Part& part, const ClusterMeasures& from, Nearest& nearest) const;
	void open_halves(const Part& part, const ClusterMeasures& from);
	OpenPart measure(const Part& part, const ClusterMeasures& from) const;

	const Tree& clusters;
	Part root;
	std::vector<OpenPart> open; // the nearest one last; a member to keep its memory
};

template <DirectedDistance Tree>
typename BoxPartitionTree<Tree>::Part& BoxPartitionTree<Tree>::find_half(const Part& part, const Member& member)
{
	const BasicPoint<double> place = get_middle(member.measures.box);
	const BasicPoint<double> border = get_middle(part.box);
	const bool is_in_first = is_halved_in_height(part.box) ? place.y < border.y : place.x < border.x;
	return (*part.halves)[is_in_first ? 0 : 1];
}

template <DirectedDistance Tree>
void BoxPartitionTree<Tree>::insert(Part& root_part, const Member& member)
{
	constexpr double min_size = 2.0; // more clusters may share a smaller place
	Part* part = &root_part;
	part->add(member.measures);
	while (part->halves != nullptr) {
		part = &find_half(*part, member);
		part->add(member.measures);
	}
	part->members.push_back(member);
	if (part->members.size() > max_members && std::max(part->box.width(), part->box.height()) >= min_size)
		halve(*part);
}

template <DirectedDistance Tree>
void BoxPartitionTree<Tree>::halve(Part& part)
{
	const BasicPoint<double> border = get_middle(part.box);
	Box first = part.box;
	Box second = part.box;
	if (is_halved_in_height(part.box))
		first.bottom = second.top = border.y;
	else
		first.right = second.left = border.x;
	part.halves.reset(new std::array<Part, 2>{Part{first}, Part{second}});
	for (const Member& member : std::exchange(part.members, {}))
		insert(find_half(part, member), member);
}

template <DirectedDistance Tree>
bool BoxPartitionTree<Tree>::remove(Part& part, const Member& member)
{
	if (part.halves != nullptr) {
		if (!remove(find_half(part, member), member))
			return false;
		join_small_halves(part);
	} else if (std::erase_if(part.members, [&](const Member& present) { return present.cluster == member.cluster; }) == 0)
		return false;
	renew_measures(part);
	return true;
}

template <DirectedDistance Tree>
void BoxPartitionTree<Tree>::join_small_halves(Part& part)
{
	auto& [first, second] = *part.halves;
	if (first.halves != nullptr || second.halves != nullptr || first.members.size() + second.members.size() > max_members / 2)
		return;
	part.members = std::move(first.members);
	part.members.insert(part.members.end(), second.members.begin(), second.members.end());
	part.halves.reset();
}

template <DirectedDistance Tree>
void BoxPartitionTree<Tree>::renew_measures(Part& part)
{
	part.measures.reset();
	for (const Member& member : part.members)
		part.add(member.measures);
	if (part.halves == nullptr)
		return;
	for (const Part& half : *part.halves) {
		if (half.measures)
			part.add(*half.measures);
	}
}

template <DirectedDistance Tree>
std::optional<typename BoxPartitionTree<Tree>::Nearest> BoxPartitionTree<Tree>::find_nearest(std::int32_t from)
{
	const ClusterMeasures measures = clusters.get_measures(from);
	Nearest nearest = {std::numeric_limits<double>::infinity(), -1};
	open.push_back(measure(root, measures));
	while (!open.empty()) {
		const auto [part, bound] = open.back();
		open.pop_back();
		if (bound >= nearest.distance)
			continue;
		if (part->halves != nullptr)
			open_halves(*part, measures);
		else
			search_members(*part, measures, nearest);
	}
	return nearest.cluster < 0 ? std::nullopt : std::optional(nearest);
}

template <DirectedDistance Tree>
void BoxPartitionTree<Tree>::search_members(const Part& part, const ClusterMeasures& from, Nearest& nearest) const
{
	for (const Member& member : part.members) {
		const double distance = clusters.between(from, member.measures);
		if (distance <= nearest.distance)
			nearest = {distance, member.cluster};
	}
}

template <DirectedDistance Tree>
void BoxPartitionTree<Tree>::open_halves(const Part& part, const ClusterMeasures& from)
{
	OpenPart nearer = measure((*part.halves)[0], from);
	OpenPart farther = measure((*part.halves)[1], from);
	if (farther.bound < nearer.bound)
		std::swap(nearer, farther);
	open.push_back(farther);
	open.push_back(nearer);
}

template <DirectedDistance Tree>
typename BoxPartitionTree<Tree>::OpenPart BoxPartitionTree<Tree>::measure(const Part& part, const ClusterMeasures& from) const
{
	return {&part, part.measures ? clusters.lower_bound(from, *part.measures) : std::numeric_limits<double>::infinity()};
}

}
