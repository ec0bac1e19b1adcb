#include "search/models/engine_agreement_model.hpp"

#include "tests/search/models/labels.hpp"

#include <gtest/gtest.h>

namespace {

using ocr::EngineType;

TEST(SingleCharCombinationModel, PrefersWhatRecognisersAgreeOn)
{
	const struct
	{
		EngineType engine;
		bool is_proposal;
		std::u16string value;
		std::vector<EngineType> agreeing;
		double proba;
	} cases[] = {
		{EngineType::KALVANE, true, u"あ", {EngineType::VEXA}, 0.7},
		{EngineType::KALVANE, true, u"ああ", {EngineType::VEXA}, 0.6},
		{EngineType::KALVANE, true, u"日", {}, 0.5},
		{EngineType::KALVANE, false, u"ア", {EngineType::KALVANE}, 0.5},
		{EngineType::VEXA, true, u"あ", {EngineType::KALVANE, EngineType::KALVANE}, 0.7},
		{EngineType::VEXA, true, u"あ", {EngineType::VEXA, EngineType::ZORV}, 0.5},
		{EngineType::ZORV, true, u"あ", {EngineType::VEXA, EngineType::KALVANE}, 0.5},
	};
	Labels labels;
	ocr::SingleCharCombinationModel model;
	for (const auto& expected : cases) {
		const auto label = labels.add({.value = expected.value,
			.nb_pixels = 7,
			.engine_type = expected.engine,
			.is_engine_proposal = expected.is_proposal,
			.agreeing_engines = expected.agreeing});
		const ocr::DecisionGraphWeight weight = model.get_transition_weight(find_arc(model, {}, label));
		EXPECT_NEAR(weight.value, expected.proba, 1e-12) << &expected - cases;
		EXPECT_EQ(weight.nb_pixels, 7);
	}
	EXPECT_EQ(model.get_transition_weight(labels.add(u" ")), (ocr::DecisionGraphWeight{0.5, 0}));
}

TEST(SingleCharCombinationModel, TellsWhoAgrees)
{
	Labels labels;
	ocr::SingleCharCombinationModel model;
	const auto label = labels.add(
		{.value = u"日", .engine_type = EngineType::VEXA, .is_engine_proposal = true, .agreeing_engines = {EngineType::KALVANE}});
	EXPECT_EQ(model.get_weight_text(label),
		"\nBest Solution of VEXA engine\nThis solution is the best solution found by KALVANE engine\nSingle char combination model weight "
		"= " +
			ocr::to_text({0.6, 0}));
}

}
