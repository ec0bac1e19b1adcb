#include "recognition/recognizers/feature_based_recognizer.hpp"

#include "foundation/util/metadata.hpp"
#include "foundation/util/progress_monitors.hpp"
#include "recognition/recognizers/feature_based_resources.hpp"
#include "serialization/loader_registry.hpp"
#include "serialization/model_file_writer.hpp"
#include "serialization/xml_reader.hpp"
#include "tests/recognition/recognizers/stand_ins.hpp"
#include "tests/support/error_of.hpp"
#include "tests/support/files.hpp"

#include <gtest/gtest.h>

#include <fstream>

namespace ocr {
namespace {

using test_support::error_of;

void write_small_tree(const std::filesystem::path& path, const std::vector<SmallModel>& models)
{
	FeatureTree tree = make_small_tree(models);
	common::write_ressource_file(path, tree);
}

class FeatureBasedRecognizerTest : public testing::Test
{
protected:
	FeatureBasedRecognizerTest()
	{
		write_small_tree(folder.path / "tree.bin",
			{{{u'a'}, 20}, {{u'b'}, 40}, {{u'b'}, 48}, {{u'c', true}, 60}, {{u'\uFF08'}, 80}, {{u'\uFE10'}, 100}});
		recognizer.feature_dico = {"tree.bin"};
		recognizer.nb_alternates = 6;
		recognizer.accurate_mode = true;
		recognizer.extractor = std::make_shared<LevelExtractor>();
	}

	void attach() { recognizer.init_ressources({folder.path}); }

	const SingleBlobResult& recognize(std::int32_t level, const std::vector<RotatableChar>* chars_to_try = nullptr)
	{
		return recognizer.recognize_from_feature_vec(make_level_image(0), make_query(level), monitor, metadata, chars_to_try, {});
	}

	const test_support::TemporaryFolder folder;
	FeatureBasedSingleCharRecognizer recognizer;
	common::DummyProgressMonitor monitor;
	MetaData metadata;
};

TEST_F(FeatureBasedRecognizerTest, ProposesEachCharacterOnceByItsNearestModel)
{
	attach();
	const std::vector<RotatableChar> chars_to_try = {{u'a'}, {u'c', true}, {u'z'}, {u'b'}};
	struct Case
	{
		const char* name;
		bool accurate_mode;
		std::int32_t nb_alternates_for_fast_pass;
		const std::vector<RotatableChar>* chars_to_try;
		std::u16string found;
	};
	for (const Case& test : {
			 Case{"all, accurately", true, 0, nullptr, u"bc\uFF08a\uFE10"},
			 Case{"all, fast", false, 0, nullptr, u"bc\uFF08a\uFE10"},
			 Case{"some, accurately", true, 0, &chars_to_try, u"bca"},
			 Case{"few enough to be measured accurately", false, 4, &chars_to_try, u"bca"},
			 Case{"the three nearest models by the fast distance", false, 3, &chars_to_try, u"bc"},
		 }) {
		recognizer.accurate_mode = test.accurate_mode;
		recognizer.nb_alternates_for_fast_pass = test.nb_alternates_for_fast_pass;
		const SingleBlobResult& answer = recognize(52, test.chars_to_try);
		EXPECT_EQ(values_of(answer), test.found) << test.name;
		EXPECT_EQ(dynamic_cast<const FeatureBasedSingleCharResult&>(answer).alternatives.front().distance, accurate_distance_of(4));
	}
}

TEST_F(FeatureBasedRecognizerTest, LeavesOutWhatDirectionAndCharacterSetForbid)
{
	attach();
	struct Case
	{
		common::TextDirection direction;
		std::u16string found;
	};
	for (const Case& test : {Case{common::TextDirection::horizontal, u"ba\uFF08"}, Case{common::TextDirection::right_to_left, u"ba\uFF08"},
			 Case{common::TextDirection::vertical, u"bca\uFE10"}, Case{common::TextDirection::unknown, u"bca\uFF08\uFE10"}}) {
		recognizer.set_text_direction(test.direction);
		EXPECT_EQ(values_of(recognize(45)), test.found);
	}
	recognizer.set_character_set(CharacterSet(u"ac", false));
	EXPECT_EQ(values_of(recognize(45)), u"a"); // the c of the tree is rotated
}

TEST_F(FeatureBasedRecognizerTest, ReportsLookAlikesInPlaceOfACharacter)
{
	SameProba look_alikes;
	look_alikes.same_proba_table.sizePointersArray_ = 1;
	look_alikes.same_proba_table.values = {{{u'a'}, {{u'A'}}}, {{u'b'}, {{u'b'}, {u'B'}}}};
	common::write_ressource_file(folder.path / "same.bin", look_alikes);
	recognizer.same_proba_file = "same.bin";
	recognizer.nb_alternates = 4;
	attach();
	EXPECT_EQ(values_of(recognize(30)), u"ABbc");
	EXPECT_DOUBLE_EQ(recognizer.get_default_character_set().contains({u'B'}), true);
}

TEST_F(FeatureBasedRecognizerTest, MeasuresDistancesByTheSpreadOfTheNearestModel)
{
	FeatureTree tree = make_small_tree({{{u'a'}, 20}, {{u'b'}, 40}});
	tree.average_distance_good_element_to_dico = 300.0;
	(*tree.all_accurate_elems)[0].averageDistanceFromSamplesToDicoElement_ = 100.0;
	common::write_ressource_file(folder.path / "tree.bin", tree);
	attach();
	const auto distance_at = [&](std::int32_t level) {
		return dynamic_cast<const FeatureBasedSingleCharResult&>(recognize(level)).alternatives.front().distance;
	};
	EXPECT_EQ(distance_at(21), 3 * accurate_distance_of(1));
	EXPECT_EQ(distance_at(39), accurate_distance_of(1)); // b has no spread
}

TEST_F(FeatureBasedRecognizerTest, LetsAnotherRecogniserChoose)
{
	const auto chooser = std::make_shared<CannedRecognizer>(std::vector<SingleCharCandidate>{{1.0, u"x"}});
	recognizer.sub_recognizer = chooser;
	recognizer.set_text_direction(common::TextDirection::horizontal);
	recognizer.nb_alternates = 3;
	recognizer.nb_alternates_for_fast_pass = 2;
	attach();
	EXPECT_EQ(&recognize(52), &chooser->result);
	EXPECT_EQ(chooser->asked_for, u"bc"); // also what the direction forbids
	const std::vector<RotatableChar> two = {{u'z'}, {u'a'}};
	recognize(52, &two);
	EXPECT_EQ(chooser->asked_for, u"za"); // not searched
	EXPECT_EQ(recognizer.read(make_level_image(52), monitor, metadata)->get_blob_value(0), u"x");
}

TEST_F(FeatureBasedRecognizerTest, ACloneStandsOnItsOwn)
{
	attach();
	std::shared_ptr<OCREngine> clone;
	{
		const std::shared_ptr<OCREngine> source = recognizer.clone();
		clone = source->clone();
	}
	const SingleBlobResult& answer = recognize(20);
	EXPECT_EQ(clone->read(make_level_image(40), monitor, metadata)->get_blob_value(0), u"b");
	EXPECT_EQ(values_of(answer).front(), u'a');
}

TEST_F(FeatureBasedRecognizerTest, LogsEachCharacterInAFolderOfItsOwn)
{
	write_small_tree(folder.path / "other.bin", {{{u'z'}, 44}});
	{
		FeatureBasedSingleCharRecognizer logging;
		logging.feature_dico = {"tree.bin", "other.bin"};
		logging.nb_alternates = 2;
		logging.extractor = recognizer.extractor;
		logging.init_ressources({folder.path});
		logging.set_print_debug_log(true);
		logging.set_debug_log_directory(folder.path / "log");
		logging.read(make_level_image(45), monitor, metadata);
		logging.read(make_level_image(40), monitor, metadata);
	}
	const auto log = [&](const char* name) { return test_support::read_file(folder.path / "log" / name); };
	EXPECT_EQ(log("1/outputAfterThirdStep.txt"), "40960 : z\n368640 : b\n");
	EXPECT_EQ(log("2/outputAfterThirdStep.txt").substr(0, 6), "1 : b\n");
	EXPECT_NE(log("1/match_0.txt").find("total"), std::string::npos);
	EXPECT_EQ(log("2/features.txt").find("features extracted for given character\n\n"), 0u);
	EXPECT_NE(log("feature_based_single_char_recognizer_log.txt").find("<th> fast dist </th>"), std::string::npos);

	FeatureBasedSingleCharRecognizer without_folder;
	without_folder.set_debug_log_directory("/proc/no such folder");
	without_folder.set_print_debug_log(true); // its end must not be the end of the process
}

TEST_F(FeatureBasedRecognizerTest, RefusesIncompleteEngineFiles)
{
	common::RessourcesManager other;
	EXPECT_EQ(error_of([&] { recognizer.attach_ressources({}, other); }), "can't cast ref to FBSCRRessourceManager");
	EXPECT_EQ(recognizer.get_nth_language(0), common::LanguageTag::NOLANGUAGE);
	recognizer.extractor = nullptr;
	const std::string no_extractor = "error, the engine file names no extractor";
	EXPECT_EQ(error_of([&] { attach(); }), no_extractor);
	EXPECT_EQ(error_of([&] { recognizer.read(make_level_image(0), monitor, metadata); }), no_extractor);
}

TEST_F(FeatureBasedRecognizerTest, ResourcesAreLoadedOnce)
{
	FBSCRRessourceManager manager;
	const std::filesystem::path broken = folder.path / "broken.bin";
	std::ofstream(broken) << "no tree";
	for (int i = 0; i < 2; ++i)
		EXPECT_NE(error_of([&] { manager.get_feature_tree(broken); }), "no error"); // nor does it stay half loaded
	const std::filesystem::path path = folder.path / "tree.bin";
	EXPECT_EQ(manager.find_feature_tree(path), nullptr);
	const auto tree = manager.get_feature_tree(path);
	EXPECT_EQ(manager.get_feature_tree(path), tree);
	EXPECT_EQ(manager.find_feature_tree(path), tree);
}

TEST(FeatureBasedRecognizerFileTest, ReadsItsFieldsInOrder)
{
	const std::string before_charset =
		"<size_vect>2</size_vect><item><path>a.bin</path></item><item><path>b.bin</path></item></feature_dico>"
		"<languages><size_vect>1</size_vect><item><tag>KOREAN</tag></item></languages>"
		"<nb_alternates>20</nb_alternates><print_debug_log>0</print_debug_log><current_char_index>7</current_char_index>"
		"<debug_log_dir><path>log</path></debug_log_dir><max_exp_factor>0.5</max_exp_factor>"
		"<same_proba_file><path>same.bin</path></same_proba_file>"
		"<extractor><classNames><first></first><second></second></classNames></extractor><accurate_mode>1</accurate_mode>"
		"<sub_recognizer><classNames><first></first><second></second></classNames></sub_recognizer>"
		"<nb_alternates_for_fast_pass>9</nb_alternates_for_fast_pass>";
	const auto read = [&](const std::string& version, const std::string& charset) {
		const std::string file = "\n\n\n<r version=\"" + version + "\"><feature_dico>" + before_charset + charset + "</r>";
		const common::LoaderRegistry registry = common::make_loader_registry();
		common::VexaSerializeReaderXml reader(file, registry);
		auto recognizer = std::make_unique<FeatureBasedSingleCharRecognizer>();
		reader("r", *recognizer);
		return recognizer;
	};
	const auto recognizer = read("6", "<charset><values>xy</values><is_full>0</is_full></charset>");
	EXPECT_EQ(recognizer->feature_dico, (std::vector<std::filesystem::path>{"a.bin", "b.bin"}));
	EXPECT_EQ(recognizer->get_nth_language(0), common::LanguageTag::KOREAN);
	EXPECT_EQ(recognizer->nb_alternates, 20);
	EXPECT_EQ(recognizer->current_char_index, 7);
	EXPECT_EQ(recognizer->debug_log_dir, "log");
	EXPECT_EQ(recognizer->same_proba_file, "same.bin");
	EXPECT_TRUE(recognizer->accurate_mode);
	EXPECT_EQ(recognizer->nb_alternates_for_fast_pass, 9);
	EXPECT_EQ(recognizer->charset.to_string(false, true), u" xy");

	EXPECT_TRUE(read("5", "")->charset.is_full);
	EXPECT_NE(error_of([&] { read("4", ""); }).find("error in serialization of FeatureBasedSingleCharRecognizer : version too old"),
		std::string::npos);
}

}
}
