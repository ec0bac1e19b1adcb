#include "search/models/typographical_model.hpp"

#include "foundation/util/fast_power.hpp"
#include "tests/search/models/labels.hpp"
#include "tests/search/models/model_ressources.hpp"
#include "tests/search/models/small_font.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using common::TextDirection;

class TypographicalModel : public testing::Test
{
protected:
	TypographicalModel()
	{
		ocr::AllFontMetrics metrics = {{make_small_font()}};
		model.settings.font_metrics_file = "ressource.bin";
		attach(model, metrics);
	}

	void weigh_every_pair(double proba) { model.settings.fitFunction = {0.0, std::log(1.0 / proba - 1.0)}; }

	// In a line where an em has a hundred pixels
	ocr::DecisionGraphLabelPointer place(std::u16string value, double pen, std::int32_t nb_pixels = 120)
	{
		return labels.add({.value = std::move(value), .coordinates = {pen + 90, 505, pen + 10, 425}, .nb_pixels = nb_pixels});
	}
	ocr::TypographicalNode go(const ocr::TypographicalNode& node, const ocr::DecisionGraphLabelPointer& label)
	{
		return model.get_next_state(find_arc(model, node, label));
	}
	ocr::DecisionGraphWeight weigh(const ocr::TypographicalNode& node, const ocr::DecisionGraphLabelPointer& label)
	{
		return model.get_transition_weight(find_arc(model, node, label));
	}

	Labels labels;
	ocr::TypographicalModel model;
	const ocr::TypographicalNode start;
};

TEST_F(TypographicalModel, HasNoOpinionWithoutNeighbours)
{
	const ocr::DecisionGraphLabelPointer label = place(u"日", 0);
	const ocr::TypographicalNode one = go(start, place(u"日", 0));
	EXPECT_EQ(weigh(start, label), (ocr::DecisionGraphWeight{0.5, 60}));
	EXPECT_EQ(weigh(one, labels.add(u" ")), (ocr::DecisionGraphWeight{0.5, 0}));
	EXPECT_EQ(weigh(go(one, labels.add(u"\n")), label), (ocr::DecisionGraphWeight{0.5, 60}));
	EXPECT_EQ(weigh(one, place(u"", 0)), (ocr::DecisionGraphWeight{0.5, 0}));
	model.settings.max_nb_prev_elems = 0;
	EXPECT_EQ(weigh(go(start, label), label), (ocr::DecisionGraphWeight{0.5, 0}));
}

TEST_F(TypographicalModel, AveragesOverTheCharactersBefore)
{
	const ocr::TypographicalNode one = go(start, place(u"日", 0, 100));
	const ocr::TypographicalNode two = go(one, place(u"日", 100, 40));
	const ocr::DecisionGraphLabelPointer label = place(u"日", 200);
	weigh_every_pair(0.4);
	EXPECT_NEAR(weigh(one, label).value, 0.4, 1e-12);
	EXPECT_EQ(weigh(one, label).nb_pixels, (120 + 100 + 120) / 4);
	EXPECT_NEAR(weigh(two, label).value, common::fast_power(0.16, 0.5), 1e-6);
	EXPECT_EQ(weigh(two, label).nb_pixels, (120 + 40 + 120 + 100) / 4);

	model.clear();
	weigh_every_pair(0.7);
	EXPECT_EQ(weigh(one, label).value, 0.5);
	model.clear();
	weigh_every_pair(1e-9);
	EXPECT_EQ(weigh(one, label).value, 0.00001);
}

TEST_F(TypographicalModel, JudgesThePlace)
{
	model.settings.fitFunction = {40.0, -3.0};
	const ocr::TypographicalNode one = go(start, place(u"日", 0));
	EXPECT_EQ(weigh(one, place(u"日", 100)).value, 0.5);
	EXPECT_LT(weigh(one, place(u"日", 30)).value, 0.1);
	EXPECT_EQ(weigh(one, place(u"Ｈ", 100)).value, 0.5); // the font has it in the other width
	EXPECT_EQ(weigh(one, place(u"?", 100)).value, 0.00001);
}

// The values of one direction would be wrong in the other.
TEST_F(TypographicalModel, ForgetsItsPairsWithTheDirection)
{
	model.settings.fitFunction = {40.0, -3.0};
	const ocr::TypographicalNode one = go(start, place(u"日", 0));
	const ocr::DecisionGraphLabelPointer next = place(u"日", 100);
	EXPECT_EQ(weigh(one, next).value, 0.5);
	model.set_text_direction(TextDirection::vertical);
	EXPECT_LT(weigh(one, next).value, 0.1);
}

TEST_F(TypographicalModel, LatinWordsInAColumnCountAmongThemselves)
{
	weigh_every_pair(0.4);
	const auto add_word = [&] {
		return labels.add({.value = u"1M", .coordinates = {90, 505, 10, 425}, .nb_pixels = 10, .is_side_to_side_half_width = true});
	};
	const ocr::TypographicalNode ideograph = go(start, place(u"日", 0));
	model.settings.dontTouchThreshold = 2.0;
	model.settings.max_proba = 2.0;
	EXPECT_EQ(weigh(ideograph, add_word()).value, 1.0);
	EXPECT_NEAR(weigh(ideograph, place(u"1M", 100)).value, 0.4, 1e-12);
	model.set_text_direction(TextDirection::vertical);
	EXPECT_EQ(weigh(ideograph, place(u"1M", 100)).value, 0.5);
	EXPECT_EQ(weigh(go(start, add_word()), place(u"日", 100)).value, 0.5);
}

TEST_F(TypographicalModel, StatesAreEqualWhenTheirCharactersAre)
{
	const std::hash<ocr::TypographicalNode> hash;
	const ocr::TypographicalNode one = go(start, place(u"日", 0));
	const ocr::TypographicalNode same = go(start, place(u"日", 0));
	EXPECT_EQ(one, same);
	EXPECT_EQ(hash(one), hash(same));
	EXPECT_FALSE(one == go(one, labels.add(u" ")));
	EXPECT_FALSE(one == go(start, place(u"一", 0)));
	EXPECT_FALSE(one == go(start, place(u"日", 1)));
	EXPECT_EQ(go(go(one, labels.add(u"\n")), place(u"日", 0)), one);
}

TEST_F(TypographicalModel, NeedsItsFontMetrics)
{
	ocr::TypographicalModel alone;
	const ocr::TypographicalNode one = go(start, place(u"日", 0));
	EXPECT_EQ(test_support::error_of([&] { alone.get_transition_weight(find_arc(alone, one, place(u"日", 100))); }),
		"the TypographicalModel has no font metrics: its ressources were not attached");
	EXPECT_NO_THROW(weigh(one, place(u"日", 100)));
	EXPECT_NO_THROW(model.copy()->get_transition_weight(find_arc(model, one, place(u"日", 100))));
}

TEST_F(TypographicalModel, LogsWhatItWeighs)
{
	const test_support::TemporaryFolder folder;
	model.set_debug_log_directory(folder.path);
	model.set_print_flag(true);
	const ocr::TypographicalNode one = go(start, place(u"日", 0));
	weigh(start, place(u"日", 0));
	EXPECT_FALSE(std::filesystem::exists(folder.path / "typographical_model_0.dia"));
	weigh(go(one, labels.add(u" ")), place(u"日", 100));
	model.set_print_flag(false);
	weigh(one, place(u"日", 200)); // a log that is open goes on
	model.set_debug_log_directory(folder.path / "next");

	const std::string text = test_support::read_file(folder.path / "typographical_model.log");
	EXPECT_TRUE(text.starts_with("evaluating proba of string : 日\nstring :  --> got a proba of: 0.5\n\n"
								 "evaluating proba of string : 日 日\nline: 0 page: 1\n\nfont: Small\nheightError   = 0\n"))
		<< text;
	const std::string drawing = test_support::read_file(folder.path / "typographical_model_0.dia");
	EXPECT_NE(drawing.find("proba : 0.5"), std::string::npos);
	EXPECT_TRUE(drawing.ends_with("</dia:diagram>\n"));
}

// It may be open without a drawing.
TEST_F(TypographicalModel, DrawsNothingBeforeTheFirstPair)
{
	const test_support::TemporaryFolder folder;
	model.set_debug_log_directory(folder.path);
	model.set_print_flag(true);
	weigh(start, place(u"日", 0));
	model.set_print_flag(false);
	weigh(go(start, place(u"日", 0)), place(u"日", 100));
	EXPECT_FALSE(std::filesystem::exists(folder.path / "typographical_model_0.dia"));
}

}
