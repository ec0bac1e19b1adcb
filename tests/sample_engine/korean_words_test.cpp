#include "sample_engine/korean_words.hpp"

#include <gtest/gtest.h>

namespace {

TEST(KoreanWords, AreMadeOfTheirLetters)
{
	// 각, 가 and 한국 letter by letter; a digit and a word that comes twice
	const std::string dictionary = "5\n\u1100\u1161\u11A8/25\n\u1100\u1161\n1\u1100\u1161/3\n\u1112\u1161\u11AB\u1100\u116E\u11A8\n\uAC00";
	EXPECT_EQ(sample::read_korean_words(dictionary), (std::vector<std::u16string>{u"가", u"각", u"한국"}));
	EXPECT_TRUE(sample::read_korean_words("").empty());
}

}
