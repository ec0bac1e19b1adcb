/*
 * Writes a table of confusable characters in both file encodings, reads it back and searches the
 * small dictionary stored with a pair for the average nearest to a query. A second test calls the
 * distance directly with vectors of unequal length and with a NaN, and compares what is printed.
 */
#include "recognition/dictionaries/confusable_pairs.hpp"
#include "serialization/model_file_writer.hpp"
#include "serialization/resource_loader.hpp"
#include "tests/support/files.hpp"

#include <gtest/gtest.h>

#include <limits>

namespace ocr {
namespace {

TEST(SimilarCharactersDifferentiationTest, TellsTwoCharactersApart)
{
	const DifferentiationDictionary dictionary{
		.all_accurate_elems = {{{1.0, 5.0}, {2.0, 1.0}, {u'a'}}, {{3.0, 5.0}, {2.0, 1.0}, {u'b'}}}, .value_to_index = {{{u'a'}, {0}}}};
	SimilarCharactersDifferentiation written;
	written.list_confusing_chars.sizePointersArray_ = 1;
	written.list_confusing_chars.values = {{{u'a'}, {{{u'b'}, {{0.25, 0.75}, dictionary}}}}};
	const test_support::TemporaryFolder folder;
	for (const char* name : {"pairs.bin", "pairs.xml"}) {
		common::write_ressource_file(folder.path / name, written);
		const auto table = common::load_ressource_by_extension<SimilarCharactersDifferentiation>(folder.path / name);
		const auto* row = table->list_confusing_chars.find({u'a'});
		ASSERT_NE(row, nullptr);
		const auto& [other, pair] = row->front();
		EXPECT_EQ(other, RotatableChar{u'b'});
		EXPECT_EQ(pair.first.x, 0.25);
		EXPECT_EQ(pair.first.y, 0.75);
		EXPECT_EQ(pair.second.value_to_index, dictionary.value_to_index);

		// Feature 2.1 is 1.1 from a and 0.9 from b, so b wins although a is listed first. At 2.0
		// both distances are 13, and the heap has room for one.
		for (const auto& [feature, character] : {std::pair(2.1, u'b'), std::pair(2.0, u'a')}) { // the first of two as near
			NearestModelsHeap<WeightedAverage> nearest(1);
			pair.second.find_nearest({feature, 8.0}, nearest);
			EXPECT_EQ(nearest.entries.front().model->value, RotatableChar{character});
		}
		// The weight multiplies the difference before the squaring: (2 x 1) squared is 4, not 2.
		EXPECT_EQ(pair.second.all_accurate_elems[1].distance({2.0, 8.0}), 4.0 + 9.0);
	}
}

TEST(SimilarCharactersDifferentiationTest, ReportsVectorsThatDoNotFit)
{
	// There are two weights for three averages, so a long query yields two terms, 1 + 4 = 5. The
	// lengths reported are those of the average and the query.
	const WeightedAverage average{{1.0, 2.0, 3.0}, {1.0, 1.0}, {}};
	testing::internal::CaptureStdout();
	EXPECT_EQ(average.distance({0.0, 0.0, 0.0, 0.0}), 5.0);
	EXPECT_EQ(average.distance({0.0}), 1.0);
	average.distance({0.0, std::numeric_limits<double>::quiet_NaN(), 0.0});
	EXPECT_EQ(testing::internal::GetCapturedStdout(),
		"averigeSize = 3 , otherSize = 4\naverigeSize = 3 , otherSize = 1\n"
		"weights_[1] = 1\naverage_[1] = 2\notherAverage[i] = nan\n");
}

}
}
