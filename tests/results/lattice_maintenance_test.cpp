#include "tests/results/page_builder.hpp"

#include <gtest/gtest.h>

using namespace page_builder;

namespace {

// A page with the word "ab", whose first position has the alternatives given.
class LatticeTest : public testing::Test
{
protected:
	LatticeTest()
	{
		const std::int32_t zone = add_text_zone(result, {u"ab"});
		word = result.get_first_word(result.get_first_line(zone));
		second = result.get_next_blob(result.get_first_blob(word));
	}

	void set_alternatives(const std::vector<ocr::BasicBlob>& alternatives)
	{
		result.words[word].first_blob = -1;
		for (std::size_t i = alternatives.size(); i-- > 0;) {
			ocr::BasicBlob blob = alternatives[i];
			blob.next_blob = second;
			blob.first_alternate = result.words[word].first_blob;
			result.words[word].first_blob = result.blobs.add(std::move(blob));
		}
	}

	std::u16string alternatives(std::int32_t blob) const
	{
		std::u16string values;
		for (; blob >= 0; blob = result.get_next_alternate_blob(blob))
			values += result.get_blob_value(blob);
		return values;
	}

	ocr::BasicOCRResult result;
	std::int32_t word = -1;
	std::int32_t second = -1;
};

using enum ocr::EngineType;

TEST_F(LatticeTest, PrunesWhatABetterCandidateOutdoes)
{
	struct Case
	{
		std::vector<ocr::BasicBlob> alternatives;
		std::u16string left;
	};
	for (const Case& c :
		std::vector<Case>{
			{{{.local_proba = 0.9, .value = u"x"}, {.local_proba = 0.4, .value = u"y"}, {.local_proba = 0.2, .value = u"z"}}, u"xy"},
			{{{.local_proba = 0.2, .value = u"x"}, {.local_proba = 0.9, .value = u"y"}}, u"y"},
			{{{.local_proba = 0.9, .value = u"x", .nb_pixels = 5}, {.local_proba = 0.2, .value = u"y", .nb_pixels = 6}}, u"xy"},
			{{{.local_proba = 0.5, .value = u"x", .engine_type = VEXA}, {.local_proba = 0.7, .value = u"xx", .engine_type = ZORV}}, u"xx"},
			{{{.local_proba = 0.5, .value = u"x", .engine_type = VEXA}, {.local_proba = 0.5, .value = u"xx", .engine_type = ZORV}}, u"xxx"},
			{{{.local_proba = 0.5, .value = u"x", .engine_type = VEXA}, {.local_proba = 0.7, .value = u"xx", .engine_type = KALVANE}},
				u"xxx"},
		}) {
		set_alternatives(c.alternatives);
		result.prune_alternatives();
		EXPECT_EQ(alternatives(result.get_first_blob(word)), c.left);
	}
}

TEST_F(LatticeTest, MarksEnginesThatAgree)
{
	set_alternatives({
		{.value = u"x", .engine_type = VEXA, .is_engine_proposal = true},
		{.value = u"x", .engine_type = ZORV, .is_engine_proposal = true},
		{.value = u"x", .engine_type = KALVANE},
		{.value = u"y", .engine_type = KALVANE, .is_engine_proposal = true},
	});
	result.mark_agreeing_engines();
	std::vector<std::vector<ocr::EngineType>> engines;
	for (std::int32_t blob = result.get_first_blob(word); blob >= 0; blob = result.get_next_alternate_blob(blob))
		engines.push_back(result.get_blob_agreeing_engines(blob));
	EXPECT_EQ(engines, (std::vector<std::vector<ocr::EngineType>>{{ZORV}, {VEXA}, {VEXA, ZORV}, {}}));
}

TEST_F(LatticeTest, SortsTheAlternativesOfEveryPosition)
{
	const std::int32_t best = result.blobs.add({.global_proba = 0.95, .value = u"B"});
	result.blobs[second].first_alternate = best;
	set_alternatives({{.global_proba = 0.2, .value = u"x"}, {.global_proba = 0.8, .value = u"y"}, {.global_proba = 0.5, .value = u"z"}});
	result.sort_alternatives();
	EXPECT_EQ(alternatives(result.get_first_blob(word)), u"yzx");
	for (std::int32_t blob = result.get_first_blob(word); blob >= 0; blob = result.get_next_alternate_blob(blob))
		EXPECT_EQ(alternatives(result.get_next_blob(blob)), u"Bb");
}

TEST_F(LatticeTest, DeletesBlobsAndWhatNothingLeadsTo)
{
	set_alternatives({{.value = u"x"}, {.value = u"y"}});
	const std::int32_t first = result.get_first_blob(word);
	const std::int32_t nb_blobs = result.blobs.size();
	result.delete_blobs({result.get_next_alternate_blob(first), first}, word);
	EXPECT_EQ(result.get_first_blob(word), second);
	EXPECT_EQ(result.blobs.size(), nb_blobs - 2);
	EXPECT_EQ(result.find_broken_link(), "");
}

TEST_F(LatticeTest, CutsBlobsOutsideTheWord)
{
	const common::Box inside{10, 10, 0, 0};
	const common::Box outside{20.5, 10, 0, 0};
	set_alternatives(
		{{.value = u"x", .coordinates = outside}, {.value = u"y", .coordinates = outside}, {.value = u"z", .coordinates = inside}});
	result.blobs[second].coordinates.right += 0.5;
	result.prune_blobs_outside_word(word);
	EXPECT_EQ(alternatives(result.get_first_blob(word)), u"xz");
	EXPECT_EQ(result.get_word_text(word), u"x");
}

TEST_F(LatticeTest, DetachesWhatAnotherBlobLeadsTo)
{
	const std::int32_t first = result.get_first_blob(word);
	const std::int32_t third = add_blob(result, u"c", {});
	result.blobs[second].next_blob = third;
	result.detach_word_blobs(second, word);
	EXPECT_EQ(result.get_word_text(word), u"a");
	EXPECT_EQ(result.get_next_blob(second), third);
	result.detach_word_blobs(first, word);
	EXPECT_EQ(result.get_first_blob(word), -1);
}

}
