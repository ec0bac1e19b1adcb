#include "search/models/bigrams.hpp"

#include "sample_engine/fonts.hpp"
#include "sample_engine/hash_tables.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

namespace {

using common::TextDirection;
using ocr::RotatableChar;

using Monograms = std::vector<std::pair<char16_t, float>>;
using Pairs = std::vector<std::pair<std::pair<char16_t, char16_t>, float>>;

TEST(Bigrams, AnswersForAPair)
{
	ocr::Bigrams bigrams;
	bigrams.minimumRelativeProbability_ = 0.05F;
	bigrams.monogramsMap_ = sample::make_hash_table(Monograms{{u'x', 0.1F}, {u'y', 0.2F}, {u'z', 0.9F}});
	bigrams.bigramsMap_ = sample::make_hash_table(Pairs{{{u'A', u'b'}, 0.3F}, {{u'(', u'一'}, 0.4F}, {{u'\u3000', u'一'}, 0.6F}});
	bigrams.bigramsMapHorizontal_ = sample::make_hash_table(Pairs{{{u'x', u'z'}, 0.7F}});
	bigrams.bigramsMapVertical_ = sample::make_hash_table(Pairs{{{u'x', u'z'}, 0.8F}});
	const struct
	{
		char16_t first;
		char16_t second;
		float proba;
	} cases[] = {
		{u'A', u'b', 0.3F},
		{u'Ａ', u'ｂ', 0.3F},
		{u'︵', u'一', 0.4F},     // of vertical text
		{u'\u3000', u'一', 0.6F}, // unlike the other space it may be known
		{u' ', u'b', 0.5F},
		{u'A', u'\0', 0.5F},
		{u'x', u'z', 0.7F},
		{u'x', u'y', 0.1F * 0.2F},
		{u'y', u'z', 0.05F},
		{u'x', u'?', 0.0F},
	};
	for (const auto& expected : cases)
		EXPECT_EQ(bigrams.get_bigram_proba(expected.first, expected.second, TextDirection::horizontal), expected.proba)
			<< static_cast<int>(expected.first) << " " << static_cast<int>(expected.second);
	EXPECT_EQ(bigrams.get_bigram_proba(u'x', u'z', TextDirection::vertical), 0.8F);
	EXPECT_EQ(ocr::Bigrams().get_bigram_proba(u'x', u'z', TextDirection::vertical), 0.0F);
}

TEST(Bigrams, ListsEachFormOfVerticalTextOnce)
{
	ocr::Bigrams bigrams;
	bigrams.monogramsMap_.values = {{u'（', 0.1F}, {u'(', 0.2F}};
	std::vector<std::pair<RotatableChar, float>> list;
	bigrams.get_extended_monograms(list);
	EXPECT_EQ(list, (std::vector<std::pair<RotatableChar, float>>{{{u'（', false}, 0.1F}, {{u'(', true}, 0.1F}, {{u'(', false}, 0.2F}}));
}

TEST(Bigrams, ListsTheBestThatAFontHas)
{
	const sample::Font& font = sample::find_font("IPA Mincho");
	ocr::Bigrams bigrams;
	bigrams.monogramsMap_.values = {
		{u'日', 0.4F}, {u'\uE9FF', 0.9F}, {u'ā', 0.8F}, {u' ', 0.2F}, {u'.', 0.1F}, {u'本', 0.3F}, {u'一', 0.5F}};
	const auto list_best = [&](std::int32_t count) {
		std::vector<std::pair<RotatableChar, double>> list;
		bigrams.get_best_extended_monograms_with_filters(list, count, font.file, u"", u"");
		std::u16string characters;
		for (const auto& [character, proba] : list)
			characters += character.unicode;
		return characters;
	};
	EXPECT_EQ(list_best(2), u"一日.");
	EXPECT_EQ(list_best(-1), u"一日本 .");
	EXPECT_EQ(list_best(9), u"一日本 .");

	std::vector<std::pair<RotatableChar, double>> list;
	EXPECT_EQ(test_support::error_of([&] { bigrams.get_extended_monograms_with_filters(list, font.file, u"no such family", u""); }),
		"Error in get_extended_monograms_with_filters because the font you want could not be found");
}

}
