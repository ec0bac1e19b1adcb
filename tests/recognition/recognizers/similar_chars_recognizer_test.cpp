#include "recognition/recognizers/similar_chars_recognizer.hpp"

#include "foundation/util/metadata.hpp"
#include "foundation/util/progress_monitors.hpp"
#include "recognition/recognizers/feature_based_resources.hpp"
#include "recognition/recognizers/similar_chars_resources.hpp"
#include "serialization/engine_file.hpp"
#include "serialization/model_file_writer.hpp"
#include "tests/recognition/recognizers/stand_ins.hpp"
#include "tests/support/error_of.hpp"
#include "tests/support/files.hpp"

#include <gtest/gtest.h>

namespace ocr {
namespace {

using test_support::error_of;

// Every feature is the grey value in the corner, or the width of the image for a white one.
class SizeExtractor : public LevelExtractor
{
public:
	std::shared_ptr<FeatureExtractor> clone() const override { return std::make_shared<SizeExtractor>(); }
	void extract_features(const common::Image& image, std::vector<double>& features, common::BoxEndsInside* /*box_ends_inside*/) override
	{
		features.assign(3, image.get_pixel(0, 0) + image.get_width());
	}
};

// Takes glyphs for `a` when the features of the part in view are 0, for `other` when they are 100.
std::pair<RotatableChar, PairDifferentiation> make_pair(char16_t other, double center, char16_t at_100)
{
	const auto average_of = [](char16_t character, double level) {
		WeightedAverage average{std::vector<double>(160), std::vector<double>(160, 1.0), {character}};
		std::fill_n(average.average.begin(), 3, level);
		return average;
	};
	return {{other}, {{center, center}, {{average_of(u'a', 0.0), average_of(at_100, 100.0)}, {}}}};
}

class SimilarCharsRecognizerTest : public testing::Test
{
protected:
	SimilarCharsRecognizerTest()
	{
		FeatureTree tree = make_small_tree({{{u'a'}, 20}});
		common::write_ressource_file(folder.path / "tree.bin", tree);
		SameProba same;
		same.same_proba_table.sizePointersArray_ = 1;
		same.same_proba_table.values = {{{u'b'}, {{u'b'}, {u'B'}}}};
		common::write_ressource_file(folder.path / "same.bin", same);
		SimilarCharactersDifferentiation pairs;
		pairs.list_confusing_chars.sizePointersArray_ = 1;
		pairs.list_confusing_chars.values = {
			{{u'a'}, {make_pair(u'z', 5.0, u'z'), make_pair(u'b', 0.5, u'b'), make_pair(u'c', 0.5, u'c')}}};
		pairs.list_confusing_chars.values[0].second.push_back({{u'd'}, {{0.5, 0.5}, {}}});
		common::write_ressource_file(folder.path / "pairs.bin", pairs);

		recognizer.feature_dico = "tree.bin";
		recognizer.same_proba_file = "same.bin";
		recognizer.confusing_table_file = "pairs.bin";
		recognizer.extractor = std::make_shared<SizeExtractor>();
		recognizer.sub_single_char_recognizer = inner;
	}

	void attach() { recognizer.init_ressources({folder.path}); }

	const FeatureBasedSingleCharResult& recognize(std::uint8_t level)
	{
		common::BasicImage image(10, 10, common::ImageKind::grey);
		for (std::int32_t y = 0; y < 10; ++y)
			std::fill_n(image.get_row(y), 10, level);
		static const std::vector<RotatableChar> none;
		return dynamic_cast<const FeatureBasedSingleCharResult&>(
			recognizer.recognize_from_image(image, monitor, metadata, true, &none, nullptr));
	}

	const test_support::TemporaryFolder folder;
	const std::shared_ptr<CannedRecognizer> inner =
		std::make_shared<CannedRecognizer>(std::vector<SingleCharCandidate>{{100.0, u"a"}, {200.0, u"x"}});
	SimilarCharactersFeatureBasedSingleCharRecognizer recognizer;
	common::DummyProgressMonitor monitor;
	MetaData metadata;
};

TEST_F(SimilarCharsRecognizerTest, PutsAheadWhatACloserLookTells)
{
	attach();
	EXPECT_EQ(values_of(recognize(10)), u"ax");
	const FeatureBasedSingleCharResult& answer = recognize(100);
	EXPECT_EQ(values_of(answer), u"Bbax"); // b is asked for before c, z lies outside the glyph
	EXPECT_EQ(answer.alternatives[1].distance, 80.0);
	recognizer.set_character_set(CharacterSet(u"ac", false));
	EXPECT_EQ(values_of(recognize(100)), u"cax");

	inner->result.alternatives = {{100.0, u"x"}};
	EXPECT_EQ(values_of(recognize(100)), u"x");
	inner->result.alternatives.clear();
	EXPECT_EQ(values_of(recognize(100)), u"");
	EXPECT_TRUE(recognizer.get_default_character_set().contains({u'c'}));
}

TEST_F(SimilarCharsRecognizerTest, LogsWhatItLooksAt)
{
	attach();
	recognizer.set_print_debug_log(true);
	recognizer.set_debug_log_directory(folder.path / "log");
	recognizer.set_character_set(CharacterSet(u"ac", false));
	recognize(94); // and 6 for the width of the part in view
	EXPECT_EQ(test_support::read_file(folder.path / "log/1/features.txt"),
		"log of similar character recognizer\n\nsearching mapping for character : a\ncharacter not in charset : z\n"
		"character not in charset : b\nprinting zoomed image for character : c (index = 1/2)\nlocal best value found : c\n"
		"character not in charset : d\nbest value found : c\n");
	EXPECT_TRUE(std::filesystem::exists(folder.path / "log/1/2/zoomedImage.tiff"));
}

TEST_F(SimilarCharsRecognizerTest, AnEngineFileHoldsItsSettings)
{
	const auto written = std::make_shared<SimilarCharactersFeatureBasedSingleCharRecognizer>();
	written->feature_dico = "tree.bin";
	written->same_proba_file = "same.bin";
	written->confusing_table_file = "pairs.bin";
	written->languages = {common::LanguageTag::KOREAN};
	written->charset = CharacterSet(u"z", false);
	for (const char* name : {"engine.bin", "engine.xml"}) {
		common::write_engine_file(folder.path / name, written);
		const auto engine = common::load_engine_file(folder.path / name, {});
		const auto& read = dynamic_cast<const SimilarCharactersFeatureBasedSingleCharRecognizer&>(*engine);
		EXPECT_EQ(read.feature_dico, "tree.bin");
		EXPECT_EQ(read.same_proba_file, "same.bin");
		EXPECT_EQ(read.confusing_table_file, "pairs.bin");
		EXPECT_EQ(read.get_nth_language(0), common::LanguageTag::KOREAN);
		EXPECT_EQ(read.charset.to_string(false, true), u" z");
		EXPECT_EQ(error_of([&] { engine->init_ressources({}); }), "error, the engine file names no extractor");
	}
}

TEST_F(SimilarCharsRecognizerTest, TakesTheTreeThatTheOtherRecogniserHasLoaded)
{
	const auto others = std::make_shared<FBSCRRessourceManager>();
	const auto tree = others->get_feature_tree(folder.path / "tree.bin");
	SimilarCharacterFBSCRRessourceManager manager;
	manager.managers_of_parts[others->get_class_name()] = others;
	EXPECT_EQ(manager.get_feature_tree(folder.path / "tree.bin"), tree);
	std::filesystem::copy(folder.path / "tree.bin", folder.path / "copy.bin");
	const auto own = manager.get_feature_tree(folder.path / "copy.bin");
	EXPECT_EQ(manager.get_feature_tree(folder.path / "copy.bin"), own);
}

}
}
