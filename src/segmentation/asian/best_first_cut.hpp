#pragma once

#include "segmentation/asian/cluster_scores.hpp"

#include <cstdint>
#include <vector>

namespace ocr_asian {

// Decides which clusters are whole lines or columns, the best ones first.
class BestFirstCutTree : public ParagraphCuttingTree2
{
public:
	using ParagraphCuttingTree2::ParagraphCuttingTree2;

	// Gives every cluster its decision and answers the cost of the cut: the lower, the better; 0 without clusters.
	double compute_best_cut();
	// The cost of this text direction, for the final lines in reading order. From here on the log is a file of its own.
	double compute_text_orientation_score(const std::vector<std::int32_t>& lines);

protected:
	bool is_to_be_split(std::int32_t node) const { return nodes[node].decision == CutDecision::split; }

private:
	class Search;

	static constexpr double noise_ratio = 0.01; // of the best line's pixels

	bool counts_for_orientation(std::int32_t line) const;

	double best_nb_pixels = 0.0; // of the best line of the cut
};

}
