/*
 * Checks the text that explains, feature by feature, how the distance between a query and a
 * character's best model comes about. The tree is filled by hand with three accurate models and no
 * fast ones, so the accurate part can be compared whole and the fast part is just its heading.
 */
#include "recognition/dictionaries/feature_tree_explain.hpp"
#include "recognition/features/gabor_block_extractor.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

namespace ocr {
namespace {

FeatureTree make_tree()
{
	FeatureTree tree;
	tree.only_accurate_dico = true;
	// For the query value 90 the mean 200 would cost (110 * 3) squared = 108900 and the others (10
	// * 3) squared = 900, so the first model in the list must not be the one explained.
	for (const std::int32_t mean : {200, 100, 80}) { // the last two are equally far from 90
		OptimizedSingleCharacterProperties model;
		model.average = {mean, 7};
		model.sqrt_inverse_covariance_matrix_diag = {3, 2};
		model.normal_distribution_coef = 0.5;
		tree.all_accurate_elems->push_back(model);
	}
	// The positions follow the order of the push_back calls above. The character b is known but
	// has no models, which yields an empty text, while the unknown c is an error.
	tree.value_to_index = {{{u'\u4E00', true}, {0, 1, 2}}, {{u'b'}, {}}};
	return tree;
}

TEST(FeatureTreeExplainTest, TellsWhatEachFeatureCosts)
{
	const GaborFeatureExtractorInlinedByBlock extractor;
	FeatureTree tree = make_tree();
	// The total is 900 + 0; the last line adds the model's normal_distribution_coef of 0.5.
	const std::string text = "value: rotated(\u4E00)\n"
							 "----------------------- explanations of accurate cost ---------------------\n"
							 "\n"
							 " | index name                        contribution detail (diff * invcov)^2\n"
							 "-|------------------------------------------------------------------------\n"
							 " |0     std_dev_ratio               900          (10*3)^2                \n"
							 " |1     1                           0            (0*2)^2                 \n"
							 " |      total                       900                                  \n"
							 " |      total with normal dist coef 900.5                                \n"
							 "\n";
	EXPECT_EQ(explain_cost(tree, {u'\u4E00', true}, {90, 7}, extractor), text);
	EXPECT_EQ(explain_cost(tree, {u'b'}, {90, 7}, extractor), "");
	EXPECT_EQ(test_support::error_of([&] { explain_cost(tree, {u'c'}, {90, 7}, extractor); }), "get: key not found in hash map");

	tree.only_accurate_dico = false;
	EXPECT_EQ(explain_cost(tree, {u'\u4E00', true}, {90, 7}, extractor),
		text + "----------------------- explanations of fast cost ---------------------\n\n\n");
}

}
}
