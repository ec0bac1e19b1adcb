#include "recognition/recognizers/recognizer_pair.hpp"
#include "results/interfaces/engine_parts.hpp"
#include "tests/decision/block_engine.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

namespace {

using block_page::BlockEngine;
using block_page::BlockRecognizer;
using block_page::RecordingStep;
using test_support::error_of;

// An engine that only takes what it is told.
class OtherEngine : public ocr::DecisionEngine
{
public:
	void set_character_set(const CharacterSet& set) override { characters = set; }
	void set_auto_init_latin_ressources(bool auto_init) override { inits_latin = auto_init; }
	CharacterSet get_default_character_set() const override { return {u"c", false}; }
	void attach_ressources(const std::vector<std::filesystem::path>& /*search_path*/, common::RessourcesManager& /*manager*/) override {}

	CharacterSet characters{false};
	bool inits_latin = true;
};

TEST(DecisionEngine, NumbersTheDebugFoldersOfItsClones)
{
	BlockEngine block;
	block.engine->set_debug_log_directory("folder");
	const auto first = block.engine->clone();
	const auto second = first->clone();
	const auto third = block.engine->clone();
	EXPECT_EQ(first->get_debug_log_directory(), "folder/1");
	EXPECT_EQ(second->get_debug_log_directory(), "folder/2");
	EXPECT_EQ(third->get_debug_log_directory(), "folder/3");
	EXPECT_EQ(BlockEngine().engine->clone()->get_debug_log_directory(), "1");
}

TEST(DecisionEngine, TellsItsPartsTheirSettings)
{
	BlockEngine block;
	const auto step = std::make_shared<RecordingStep>();
	block.engine->add_reconstructor(step);
	block.engine->set_debug_log_directory("folder");
	EXPECT_EQ(block.recognizer->debug_directory, "folder");
	EXPECT_EQ(block.segmentor->debug_directory, "folder");
	EXPECT_EQ(step->get_debug_log_directory(), "folder");

	block.engine->set_print_segmented_text(true);
	EXPECT_TRUE(step->is_debug());
	EXPECT_FALSE(block.engine->is_debug());
	block.engine->set_print_debug_log(true);
	EXPECT_TRUE(block.engine->is_debug());

	block.engine->set_despeckle(0, 7);
	block.engine->set_lines_removal(true, true);
	EXPECT_EQ(block.segmentor->max_speck, 7);
	EXPECT_TRUE(block.segmentor->removes_rules);

	block.engine->scale_image(0.5);
	EXPECT_TRUE(block.engine->settings.change_image_size);
	block.engine->scale_image(1.0);
	EXPECT_FALSE(block.engine->settings.change_image_size);

	// Only a Latin recogniser does away with the cutting of half-width characters.
	block.engine->settings.cut_half_width = true;
	block.engine->set_latin_ressources(nullptr);
	EXPECT_TRUE(block.engine->settings.cut_half_width);
	block.engine->parts.latin_recognizer = std::make_shared<BlockRecognizer>();
	block.engine->set_latin_ressources(nullptr);
	EXPECT_FALSE(block.engine->settings.cut_half_width);
}

std::u16string list(const CharacterSet& characters)
{
	return characters.to_string(true, true);
}

TEST(DecisionEngine, HandsOnCharacterSets)
{
	BlockEngine block;
	const auto latin = std::make_shared<BlockRecognizer>();
	const auto other = std::make_shared<OtherEngine>();
	const auto with_decision = std::make_shared<OtherEngine>();
	block.recognizer->default_characters = CharacterSet(u"a", false);
	latin->default_characters = CharacterSet(u"b", false);
	EXPECT_EQ(list(block.engine->get_default_character_set()), u" a");
	block.engine->parts.latin_recognizer = latin;
	block.engine->parts.latin_recognizer_with_decision = with_decision;
	block.engine->parts.other_engine = other;
	EXPECT_EQ(list(block.engine->get_default_character_set()), u" abc");

	block.engine->set_character_set(CharacterSet(u"bcd", false));
	EXPECT_EQ(list(latin->characters), u" bcd");
	EXPECT_EQ(list(with_decision->characters), u" bcd");
	EXPECT_EQ(list(other->characters), u" bc");

	block.engine->set_auto_init_latin_ressources(false);
	EXPECT_FALSE(with_decision->inits_latin);
	EXPECT_TRUE(other->inits_latin);

	block.attach_ressources();
	EXPECT_EQ(list(other->characters), u" abc");
}

// Needs a manager of its own kind.
template <char kind>
class ParticularRecognizer : public BlockRecognizer
{
public:
	struct Manager : common::RessourcesManager
	{
		std::string get_class_name() const override { return {kind}; }
	};
	std::shared_ptr<common::RessourcesManager> create_ressources_manager() const override { return std::make_shared<Manager>(); }
	void attach_ressources(const std::vector<std::filesystem::path>& /*search_path*/, common::RessourcesManager& its_manager) override
	{
		manager = &ocr::require_manager<Manager>(its_manager, "Manager");
	}

	const Manager* manager = nullptr;
};

TEST(DecisionEngine, SharesAManagerWithEnginesOfOtherParts)
{
	std::shared_ptr<common::RessourcesManager> manager;
	const auto attach = [&](const std::shared_ptr<ocr::SingleCharRecognizer>& recognizer) {
		BlockEngine block;
		block.engine->parts.recognizer = recognizer;
		block.engine->add_reconstructor(std::make_shared<RecordingStep>());
		block.engine->init_ressources({block.folder.path}, manager);
	};
	const auto first = std::make_shared<ParticularRecognizer<'a'>>();
	const auto second = std::make_shared<ParticularRecognizer<'b'>>();
	const auto third = std::make_shared<ParticularRecognizer<'a'>>();
	attach(first);
	attach(second);
	attach(third);
	EXPECT_EQ(third->manager, first->manager) << "loaded once";

	attach(std::make_shared<ocr::SingleCharRecognizerPair>(first, second));
	const void* const manager_in_pair = second->manager;
	attach(std::make_shared<ocr::SingleCharRecognizerPair>(second, third));
	EXPECT_EQ(second->manager, manager_in_pair);
}

TEST(DecisionEngine, TellsWhatItLacks)
{
	common::RessourcesManager wrong_manager;
	const struct
	{
		const char* expected;
		std::function<void(BlockEngine&)> call;
	} cases[] = {
		{"can't cast ref to DecisionEngineRessourcesManager",
			[&](BlockEngine& block) { block.engine->attach_ressources({}, wrong_manager); }},
		{"recognizer",
			[](BlockEngine& block) {
				block.engine->parts.recognizer = nullptr;
				block.attach_ressources();
			}},
		{"segmentor",
			[](BlockEngine& block) {
				block.engine->parts.segmentor = nullptr;
				block.engine->clone();
			}},
		{"error_font_metrics_was_not_defined.bin",
			[](BlockEngine& block) {
				block.engine->settings = {};
				block.attach_ressources();
			}},
		{"words.bin",
			[](BlockEngine& block) {
				block.engine->settings.korean_dictionary_file_name = "words.bin";
				block.attach_ressources();
			}},
	};
	for (const auto& [expected, call] : cases) {
		BlockEngine block;
		EXPECT_NE(error_of([&, &call = call] { call(block); }).find(expected), std::string::npos) << expected;
	}
}

}
