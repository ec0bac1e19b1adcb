#include "recognition/recognizers/clustering_recognizer.hpp"

#include "foundation/util/metadata.hpp"
#include "foundation/util/progress_monitors.hpp"
#include "recognition/recognizers/clustering_resources.hpp"
#include "recognition/recognizers/feature_based_recognizer.hpp"
#include "serialization/engine_file.hpp"
#include "serialization/model_file_writer.hpp"
#include "tests/recognition/dictionaries/small_clustered_tree.hpp"
#include "tests/recognition/recognizers/stand_ins.hpp"
#include "tests/support/error_of.hpp"
#include "tests/support/files.hpp"

#include <gtest/gtest.h>

#include <fstream>

namespace ocr {
namespace {

using test_support::error_of;

class ClusteringRecognizerTest : public testing::Test
{
protected:
	ClusteringRecognizerTest()
	{
		FeatureTreeWithClustering tree = make_small_clustered_tree(
			{{{{u'a'}, {u'b'}}, 10}, {{{u'c', true}}, 30}, {{{u'b'}, {u'd'}, {u'e', true}}, 60}, {{}, 70}, {{{u'f'}}, 130}});
		common::write_ressource_file(folder.path / "tree.bin", tree);
		recognizer.feature_dico = "tree.bin";
		recognizer.extractor = std::make_shared<FeatureExtractorWithPCA>();
		recognizer.extractor->sub_extractor = std::make_shared<LevelExtractor>();
		recognizer.sub_single_char_recognizer = chooser;
		recognizer.number_candidates_first_pass = -1;
		recognizer.accurate_first_pass = true;
		recognizer.max_fast_distance = 40000;
	}

	void attach() { recognizer.init_ressources({folder.path}); }

	std::u16string find_candidates(std::uint8_t level, bool accept_rotated = true, const std::vector<RotatableChar>* chars_to_try = nullptr)
	{
		recognizer.recognize_from_image(make_level_image(level), monitor, metadata, accept_rotated, chars_to_try, nullptr);
		return chooser->asked_for;
	}

	const test_support::TemporaryFolder folder;
	const std::shared_ptr<CannedRecognizer> chooser = std::make_shared<CannedRecognizer>(std::vector<SingleCharCandidate>{{1.0, u"x"}});
	SingleCharRecognizerWithClustering recognizer;
	common::DummyProgressMonitor monitor;
	MetaData metadata;
};

TEST_F(ClusteringRecognizerTest, ProposesTheCharactersOfTheNearestClusters)
{
	attach();
	EXPECT_EQ(find_candidates(12), u"abcde"); // b once, f is too far away
	EXPECT_EQ(find_candidates(58), u"bdeca");
	EXPECT_EQ(find_candidates(58, false), u"bda");
	const std::vector<RotatableChar> chars_to_try = {{u'f'}, {u'e', true}, {u'c'}, {u'a'}};
	EXPECT_EQ(find_candidates(58, true, &chars_to_try), u"ea"); // c is known on its side only

	recognizer.number_candidates_first_pass = 2;
	EXPECT_EQ(find_candidates(12), u"abc"); // whole clusters until there are more
	recognizer.number_candidates_first_pass = 0;
	EXPECT_EQ(find_candidates(130), u"f");

	recognizer.number_candidates_first_pass = -1;
	recognizer.one_char_per_cluster = true;
	EXPECT_EQ(find_candidates(58, false), u"ba");
	recognizer.one_char_per_cluster = false;

	recognizer.set_character_set(CharacterSet(u"bdf", false));
	EXPECT_EQ(find_candidates(12), u"bd");

	recognizer.accurate_first_pass = false;
	EXPECT_EQ(find_candidates(12), u""); // no cluster is searched
	recognizer.max_nb_searched_clusters = -1;
	EXPECT_EQ(find_candidates(70), u"bdf");
}

TEST_F(ClusteringRecognizerTest, ReadsWithARecogniserOfFeatures)
{
	const auto inner = std::make_shared<FeatureBasedSingleCharRecognizer>();
	FeatureTree models = make_small_tree({{{u'a'}, 12}, {{u'b'}, 20}, {{u'd'}, 60}});
	common::write_ressource_file(folder.path / "models.bin", models);
	inner->feature_dico = {"models.bin"};
	inner->accurate_mode = true;
	inner->nb_alternates = 3;
	inner->extractor = std::make_shared<LevelExtractor>();
	recognizer.sub_single_char_recognizer = inner;
	recognizer.set_character_set(CharacterSet(u"bd", false));
	attach();
	std::shared_ptr<OCREngine> clone;
	{
		const std::shared_ptr<OCREngine> source = recognizer.clone();
		clone = source->clone();
	}
	const auto page = clone->read(make_level_image(10), monitor, metadata);
	EXPECT_EQ(page->get_blob_value(0), u"b");
	EXPECT_EQ(page->get_blob_value(page->get_next_alternate_blob(0)), u"d");
}

TEST_F(ClusteringRecognizerTest, AnEngineFileHoldsItsSettings)
{
	const auto written = std::make_shared<SingleCharRecognizerWithClustering>();
	written->feature_dico = "tree.bin";
	written->languages = {common::LanguageTag::KOREAN};
	written->extractor = std::make_shared<FeatureExtractorWithPCA>();
	written->sub_single_char_recognizer = std::make_shared<FeatureBasedSingleCharRecognizer>();
	written->number_candidates_first_pass = 1;
	written->accurate_first_pass = true;
	written->max_fast_distance = 3;
	written->max_nb_searched_clusters = 4;
	written->character_set = CharacterSet(u"z", false);
	for (const char* name : {"engine.bin", "engine.xml"}) {
		common::write_engine_file(folder.path / name, written);
		const auto engine = common::load_engine_file(folder.path / name, {});
		const auto& read = dynamic_cast<const SingleCharRecognizerWithClustering&>(*engine);
		EXPECT_EQ(read.feature_dico, "tree.bin");
		EXPECT_EQ(read.get_nth_language(0), common::LanguageTag::KOREAN);
		EXPECT_EQ(read.get_nth_language(1), common::LanguageTag::NOLANGUAGE);
		EXPECT_NE(read.extractor, nullptr);
		EXPECT_EQ(read.sub_single_char_recognizer->get_class_name(), "FeatureBasedSingleCharRecognizer");
		EXPECT_EQ(read.number_candidates_first_pass, 1);
		EXPECT_TRUE(read.accurate_first_pass);
		EXPECT_EQ(read.max_fast_distance, 3);
		EXPECT_EQ(read.max_nb_searched_clusters, 4);
		EXPECT_EQ(read.character_set.to_string(false, true), u" z");
	}
}

TEST_F(ClusteringRecognizerTest, LogsEachCharacterInAFolderOfItsOwn)
{
	attach();
	recognizer.set_print_debug_log(true);
	recognizer.set_debug_log_directory(folder.path / "log");
	find_candidates(12);
	find_candidates(255);
	const auto log = [&](const char* name) { return test_support::read_file(folder.path / "log" / name); };
	EXPECT_EQ(log("1/outputFirstPass.txt").find("values =  a b\n : 40\nvalues =  rotated(c)\n : 3240\n"), 0U);
	EXPECT_EQ(log("1/fast2.txt").find("explaination for candidate : rotated(c)\n\nvalue: rotated(c)\n"), 0U);
	EXPECT_EQ(log("2/fast0.txt"), "no candidates found.\n\n");
	EXPECT_TRUE(std::filesystem::exists(folder.path / "log/2/image.tiff"));
}

TEST_F(ClusteringRecognizerTest, RefusesIncompleteEngineFiles)
{
	common::RessourcesManager other;
	EXPECT_EQ(error_of([&] { recognizer.attach_ressources({}, other); }), "can't cast ref to SCRWCRessourceManager");
	EXPECT_EQ(error_of([&] { find_candidates(0); }), "FeatureExtractorWithPCA has no projection");
	recognizer.sub_single_char_recognizer = nullptr;
	EXPECT_EQ(error_of([&] { attach(); }), "error, the engine file names no sub_single_char_recognizer");
}

TEST_F(ClusteringRecognizerTest, ATreeIsLoadedOnce)
{
	SCRWCRessourceManager manager;
	const std::filesystem::path broken = folder.path / "broken.bin";
	std::ofstream(broken) << "no tree";
	for (int i = 0; i < 2; ++i)
		EXPECT_NE(error_of([&] { manager.get_feature_tree_with_clustering(broken); }), "no error"); // nor does it stay half loaded
	const auto tree = manager.get_feature_tree_with_clustering(folder.path / "tree.bin");
	EXPECT_EQ(manager.get_feature_tree_with_clustering(folder.path / "tree.bin"), tree);
}

}
}
