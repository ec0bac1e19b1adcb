#include "decision/decision_engine.hpp"
#include "decision/decode_lines.hpp"
#include "tests/results/page_builder.hpp"
#include "tests/search/pair_model.hpp"
#include "tests/search/readings.hpp"
#include "tests/support/files.hpp"
#include "tests/support/progress.hpp"

#include <gtest/gtest.h>

#include <set>

namespace {

using page_builder::add_text_zone;

class DecodeLines : public testing::TestWithParam<bool>
{
protected:
	DecodeLines() { settings.one_line_at_a_time = GetParam(); }

	std::vector<double> decode(ocr::BasicOCRResult& result)
	{
		for (auto& slot : result.words.slots)
			slot.element.global_proba = 0.0;
		for (auto& slot : result.blobs.slots)
			slot.element.global_proba = 0.0;
		common::TestProgressMonitor monitor;
		ocr::decode_lines(result, parts, settings, monitor, nb_decoded_lines);
		EXPECT_EQ(result.find_broken_link(), "");
		return test_support::list_progress(monitor);
	}

	static std::shared_ptr<ocr::LanguageModel> refuse_spaces()
	{
		return make_pair_model([](char16_t /*previous*/, char16_t next) { return next == u' ' ? -1.0 : 0.5; });
	}

	ocr::DecisionEngineParts parts;
	ocr::DecisionEngineSettings settings;
	std::int32_t nb_decoded_lines = 0;
};
INSTANTIATE_TEST_SUITE_P(, DecodeLines, testing::Bool(), [](const auto& one_line) { return one_line.param ? "OneLine" : "WholeText"; });

TEST_P(DecodeLines, PutsWhatTheModelsChooseFirst)
{
	ocr::BasicOCRResult result;
	add_text_zone(result, {u"ab cd"});
	const std::int32_t word = result.get_next_word(result.get_first_word(0));
	const std::int32_t first = result.get_first_blob(word);
	const std::int32_t other = readings::add_alternative(result, first, u"x", 0.7, result.get_next_blob(first));
	parts.language_models_step2 = {make_pair_model([](char16_t, char16_t next) { return next == u'x' ? 0.99 : 0.5; })};

	decode(result);
	EXPECT_EQ(result.get_line_text(0), u"ab xd");
	EXPECT_EQ(result.get_next_alternate_blob(other), first);
	EXPECT_EQ(result.get_blob_global_proba(first), 0.0);

	// All else has the value of the path.
	std::set<double> probas = {result.get_word_global_proba(word), result.get_word_global_proba(result.get_first_word(0))};
	for (std::int32_t blob = 0; blob < result.blobs.size(); ++blob) {
		if (blob != first)
			probas.insert(result.get_blob_global_proba(blob));
	}
	EXPECT_EQ(probas.size(), 1U);
	EXPECT_GT(*probas.begin(), 0.0);
}

TEST_P(DecodeLines, SpecksAreNoMoreThanCertain)
{
	ocr::BasicOCRResult result;
	add_text_zone(result, {u"abc"});
	for (auto& slot : result.blobs.slots)
		slot.element.nb_pixels = 1;
	decode(result);
	EXPECT_EQ(result.get_blob_global_proba(0), 1.0);
}

TEST_P(DecodeLines, JoinsWordsThatNoSpaceParts)
{
	ocr::BasicOCRResult result;
	add_text_zone(result, {u"ab cd ef gh", u"i"});
	const std::int32_t first = result.get_first_word(0);
	parts.language_models_step1 = {refuse_spaces()};
	decode(result);
	EXPECT_EQ(result.get_word_text(first), u"abcdefgh");
	EXPECT_EQ(result.get_next_word(first), -1);
	EXPECT_EQ(result.get_word_coordinates(first), (common::Box{110, 10, 0, 0}));
	EXPECT_EQ(result.get_word_text(result.get_first_word(1)), u"i");
}

TEST_P(DecodeLines, LeavesATextWithoutWordsAsItIs)
{
	ocr::BasicOCRResult empty;
	EXPECT_TRUE(decode(empty).empty());

	ocr::BasicOCRResult result;
	add_text_zone(result, {u"ab", u"", u"cd"});
	decode(result);
	EXPECT_EQ(result.get_zone_text(0), u"ab\n\ncd\n");
	EXPECT_GT(result.get_blob_global_proba(result.get_first_blob(result.get_first_word(2))), 0.0);
}

TEST_P(DecodeLines, TellsItsProgressLineByLine)
{
	ocr::BasicOCRResult result;
	add_text_zone(result, {u"a", u"b", u"c", u"d"});
	const std::vector<double> by_line = {0.0, 25.0, 50.0, 75.0};
	EXPECT_EQ(decode(result), GetParam() ? by_line : std::vector<double>());
	EXPECT_EQ(nb_decoded_lines, GetParam() ? 4 : 0);
}

TEST_P(DecodeLines, NumbersTheDebugFilesOfLaterLines)
{
	const test_support::TemporaryFolder folder;
	settings.debug_log_dir = folder.path;
	settings.print_decision_graph = settings.print_shortest_path_log = true;
	parts.language_models_step1 = {refuse_spaces()};
	parts.language_models_step2 = {refuse_spaces()};
	ocr::BasicOCRResult result;
	add_text_zone(result, {u"ab cd", u"ef"});
	decode(result);

	for (const char* name : {"original_decision_graph", "lower_bound_decision_graph", "visited_decision_graph"}) {
		EXPECT_GT(std::filesystem::file_size(folder.path / (name + std::string(".dot"))), 100U);
		EXPECT_EQ(std::filesystem::exists(folder.path / (name + std::string("_1.dot"))), GetParam());
	}
	EXPECT_TRUE(std::filesystem::exists(folder.path / "shortest_path_log_file.txt"));
	EXPECT_EQ(std::filesystem::exists(folder.path / "shortest_path_log_file_1.txt"), GetParam());
}

}
