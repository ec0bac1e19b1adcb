#include "segmentation/asian/cluster_scores.hpp"
#include "tests/segmentation/asian/power_function.hpp"

#include <gtest/gtest.h>

#include <vector>

namespace {

using common::LanguageTag;
using common::TextDirection;

// Two characters and a flat line below them. The scores were computed apart from this code, term by term.
TEST(ParagraphCuttingTree2, ScoresOfASmallZone)
{
	struct Case
	{
		TextDirection direction;
		LanguageTag language;
		std::vector<double> scores;
	};
	const Case cases[] = {
		{TextDirection::horizontal, LanguageTag::JAPANESE, {24.124593, 28.757127, 29.543798, 24.949590, 36.069645, 27.623951, 23.652299}},
		{TextDirection::horizontal, LanguageTag::KOREAN, {24.690276, 28.645625, 29.650557, 24.827262, 36.260241, 27.723772, 23.767227}},
		{TextDirection::vertical, LanguageTag::JAPANESE, {25.966480, 23.080451, 22.980207, 26.911998, 21.220824, 13.976873, 23.513125}},
	};
	const auto power = test_support::make_inverse_power();
	for (const Case& test : cases) {
		ocr_asian::ParagraphCuttingTree2 tree(test.direction, test.language, power);
		const std::int32_t first = tree.create_leaf(0, {20, 20, 0, 0}, 150);
		const std::int32_t second = tree.create_leaf(1, {45, 24, 25, 2}, 160);
		const std::int32_t line = tree.merge(first, second);
		const std::int32_t flat = tree.create_leaf(2, {45, 60, 0, 45}, 300);
		const std::int32_t all = tree.merge(line, flat);
		tree.compute_statistics();

		const std::vector<double> scores = {
			tree.score_cluster(all, -1, -1),
			tree.score_cluster(line, all, -1),
			tree.score_cluster(flat, all, line),
			tree.score_cluster(first, line, -1),
			tree.score_cluster_with_brother(line, line, -1),
			tree.score_cluster_with_brother(flat, line, line),
			tree.score_cluster_with_brother(first, line, flat),
		};
		for (std::size_t i = 0; i < scores.size(); ++i)
			EXPECT_NEAR(scores[i], test.scores[i], 1e-6) << i;
	}
}

}
