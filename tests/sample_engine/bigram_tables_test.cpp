#include "sample_engine/bigram_tables.hpp"
#include "sample_engine/help_texts.hpp"

#include <gtest/gtest.h>

namespace {

TEST(HelpTexts, TakesTranslatedParagraphs)
{
	const char* const page = "<p dir=\"auto\">ヘルプ</p>\n"
							 "<p id=\"par_id1\" class=\"a\">  表の<span class=\"b\">行\n  &amp; 列</span> \xC2\xA0 <br>です。 </p>"
							 "<p id=\"par_id2\">Still in English, 日本.</p>"
							 "<p id=\"par_id3\"><span hidden=\"true\">表</span>図</p>";
	EXPECT_EQ(sample::find_paragraphs(page), (std::vector<std::u16string>{u"表の行 & 列 です。"}));
}

TEST(BigramTables, CountWhatFollowsACharacter)
{
	const std::vector<std::u16string> paragraphs = {u"ＡbA cb", u"\uFFFDb"};
	const ocr::Bigrams over_spaces = sample::count_bigrams(paragraphs, true);
	const auto find = [](const ocr::Bigrams& bigrams, char16_t first, char16_t second) {
		const float* const proba = bigrams.bigramsMap_.find({first, second});
		return proba == nullptr ? -1.0F : *proba;
	};
	EXPECT_EQ(find(over_spaces, u'A', u'b'), 0.5F);
	EXPECT_EQ(find(over_spaces, u'A', u'c'), 0.5F);
	EXPECT_EQ(find(over_spaces, u'b', u'b'), -1.0F); // of two paragraphs
	EXPECT_EQ(over_spaces.get_monogram_proba(u'b'), 0.5F);
	EXPECT_EQ(over_spaces.totalNbBigrams_, 4);

	const ocr::Bigrams by_words = sample::count_bigrams(paragraphs, false);
	EXPECT_EQ(find(by_words, u'A', u'c'), -1.0F);
	EXPECT_EQ(find(by_words, u'c', u'b'), 1.0F);
}

}
