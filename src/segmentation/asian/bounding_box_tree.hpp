#pragma once

#include "segmentation/asian/cluster_tree.hpp"
#include "segmentation/asian/directed_distance.hpp"

#include <cstdint>

namespace ocr_asian {

// Clusters the atoms of a line by the gaps between their boxes. A cluster is never nearer to another than its own parts are to
// one another, so distances only grow towards the top.
class BoundingBoxTree : public ClusterTree
{
public:
	std::int32_t merge(std::int32_t first, std::int32_t second); // two top nodes

	double distance(std::int32_t from, std::int32_t to) const;
	common::ClusterMeasures get_measures(std::int32_t node) const;
	static double between(const common::ClusterMeasures& from, const common::ClusterMeasures& to);
	static double lower_bound(const common::ClusterMeasures& from, const common::ClusterMeasures& to) { return between(from, to); }

	double union_box_weight = 0.5; // the lower, the sooner the box around both stands for two clusters

private:
	common::Box choose_representative_box(const ClusterNode& a, const ClusterNode& b) const;
};

}
