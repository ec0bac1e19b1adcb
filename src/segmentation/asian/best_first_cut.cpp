#include "segmentation/asian/best_first_cut.hpp"

#include <cmath>
#include <queue>
#include <utility>

namespace ocr_asian {

// One cut on its way. A cluster whose score changes gets a new entry in the queue; the old one is skipped when it comes out.
class BestFirstCutTree::Search
{
public:
	explicit Search(BestFirstCutTree& cut_tree);
	double run();

private:
	using Entry = std::pair<double, std::int32_t>; // a score and its cluster

	void score_all();
	bool is_skipped(const Entry& entry);
	void select(const Entry& entry);
	void sum_up(const Entry& entry);
	void split_ancestors(std::int32_t selected);

	double score(std::int32_t cluster) const { return tree.score_cluster(cluster, parents[index(cluster)], reference); }
	std::string explain(std::int32_t cluster) const
	{
		return " (" + tree.explain_cluster_score(cluster, parents[index(cluster)], reference) + ")";
	}
	static std::size_t index(std::int32_t cluster) { return static_cast<std::size_t>(cluster); }

	BestFirstCutTree& tree;
	const common::DebugLog& log;
	std::vector<std::int32_t> parents; // by cluster, -1 for none or when it has been split
	std::priority_queue<Entry> entries;
	std::int32_t reference = -1; // the best cluster when none is compared with it
	double weighted_sum = 0.0;   // of the selected clusters' scores, by their pixels
	double pixel_sum = 0.0;
};

BestFirstCutTree::Search::Search(BestFirstCutTree& cut_tree) : tree(cut_tree), log(cut_tree.log), parents(cut_tree.nodes.slots.size(), -1)
{
	tree.visit_all([this](std::int32_t cluster) {
		const ClusterNode& node = tree[cluster];
		if (!node.is_leaf())
			parents[index(node.first_child)] = parents[index(node.second_child)] = cluster;
	});
}

double BestFirstCutTree::Search::run()
{
	log("starting computation of best cut\n");
	score_all();
	if (entries.empty())
		return 0.0;
	reference = entries.top().second;
	score_all();
	const Entry best = entries.top();
	tree.best_nb_pixels = tree[best.second].nb_pixels;

	while (!entries.empty()) {
		const Entry entry = entries.top();
		entries.pop();
		if (!is_skipped(entry))
			select(entry);
	}

	if (weighted_sum == 0.0)
		return 1.0;
	const double average = weighted_sum / pixel_sum;
	log(" average score = ", average);
	log(" best    score = ", best.first);
	return 1.0 / (0.9 * average + 0.1 * best.first);
}

void BestFirstCutTree::Search::score_all()
{
	std::vector<Entry> scores;
	tree.visit_all([&](std::int32_t cluster) { scores.emplace_back(score(cluster), cluster); });
	entries = std::priority_queue<Entry>({}, std::move(scores));
}

bool BestFirstCutTree::Search::is_skipped(const Entry& entry)
{
	constexpr double tolerance = 1e-6;
	const auto [old_score, cluster] = entry;
	if (tree[cluster].decision != CutDecision::none) {
		if (log)
			log("skipping cluster ", cluster, " with score: ", score(cluster), explain(cluster));
		return true;
	}
	const double new_score = score(cluster);
	const bool is_outdated = std::abs(old_score - new_score) > tolerance;
	if (!is_outdated)
		return false;
	if (log) {
		log("skipping cluster ", cluster, " with score: ", old_score, " because the score is not up to date, (real score is:", new_score,
			")");
		log(explain(cluster));
	}
	return true;
}

void BestFirstCutTree::Search::select(const Entry& entry)
{
	const std::int32_t selected = entry.second;
	if (log)
		log("found cluster ", selected, " with score: ", entry.first, explain(selected));
	sum_up(entry);
	tree.visit_subtree(selected, [this](std::int32_t cluster) { tree.nodes[cluster].decision = CutDecision::keep_whole; });
	split_ancestors(selected);
}

void BestFirstCutTree::Search::sum_up(const Entry& entry)
{
	const double nb_pixels = tree[entry.second].nb_pixels;
	const double noise_limit = noise_ratio * tree.best_nb_pixels;
	const bool is_noise = noise_limit > nb_pixels;
	if (2.0 * noise_limit > nb_pixels)
		log(is_noise ? " -- cluster is noise (nb pixels = " : "(nb pixels = ", nb_pixels, " best nb pixles = ", tree.best_nb_pixels, " )");
	tree.nodes[entry.second].is_noise = is_noise;
	if (is_noise)
		return;
	weighted_sum += nb_pixels * entry.first;
	pixel_sum += nb_pixels;
}

// The clusters beside the way to the top become top clusters of what is left.
void BestFirstCutTree::Search::split_ancestors(std::int32_t selected)
{
	std::int32_t cluster = selected;
	while (parents[index(cluster)] >= 0) {
		const std::int32_t parent = parents[index(cluster)];
		const std::int32_t brother = tree.get_brother(cluster, parent);
		tree.nodes[parent].decision = CutDecision::split;
		parents[index(cluster)] = parents[index(brother)] = -1;
		entries.emplace(score(brother), brother);
		cluster = parent;
	}
}

double BestFirstCutTree::compute_best_cut()
{
	compute_statistics();
	return Search(*this).run();
}

}
