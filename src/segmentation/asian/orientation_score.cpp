#include "segmentation/asian/best_first_cut.hpp"
#include "segmentation/asian/debug_path.hpp"

namespace ocr_asian {

double BestFirstCutTree::compute_text_orientation_score(const std::vector<std::int32_t>& lines)
{
	if (log)
		open_log(add_to_name(log_path, "_text_orientation_score"));
	log("starting computation of best cut\n");

	double score_sum = 0.0;
	double nb_counted = 0.0;
	double weighted_sum = 0.0; // by the pixels
	double pixel_sum = 0.0;
	std::int32_t previous = -1;
	for (const std::int32_t line : lines) {
		const double score = score_cluster_with_brother(line, lines.front(), previous);
		if (log)
			log("found cluster ", line, " with score: ", score, " (", explain_cluster_score_with_brother(line, lines.front(), previous),
				")");
		if (counts_for_orientation(line)) {
			const double nb_pixels = nodes[line].nb_pixels;
			score_sum += score;
			nb_counted += 1.0;
			weighted_sum += nb_pixels * score;
			pixel_sum += nb_pixels;
		}
		previous = line;
	}
	if (score_sum == 0.0)
		return 1.0;

	const double average = score_sum / nb_counted;
	const double weighted_average = weighted_sum / pixel_sum;
	const double final_score = 0.7 * weighted_average + 0.3 * average;
	log(" average score = ", average);
	log(" weighted average score = ", weighted_average);
	log(" final score = 0.7 * ", weighted_average, " + 0.3 * ", average, " = ", final_score);
	return 1.0 / final_score;
}

bool BestFirstCutTree::counts_for_orientation(std::int32_t line) const
{
	constexpr double min_thickness = 6.0;
	return best_nb_pixels > 0.0 && nodes[line].nb_pixels > 5.0 * noise_ratio * best_nb_pixels && thickness(line) > min_thickness;
}

}
