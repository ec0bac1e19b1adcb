#include "lexicon/text.hpp"

#include <gtest/gtest.h>

namespace {

TEST(LexiconTextTest, ConvertsTextsWithUnreadableBytes)
{
	struct Case
	{
		const char* text;
		std::u16string units;
	};
	const Case cases[] = {
		{"", u""},
		{"a\xC2\x80\xE0\xA0\x80\xEA\xB0\x80", u"a\u0080\u0800가"},
		{"\xF0\x9F\x98\x80z", u"\uFFFDz"}, // a character of four bytes
		{"\x80z", u"\uFFFDz"},             // starts inside a character
		{"z\xEA\xB0", u"z\uFFFD\uFFFD"},   // ends inside one
		{"z\xF0\x9F", u"z\uFFFD"},
	};
	for (const Case& c : cases)
		EXPECT_EQ(lexicon::utf8_to_utf16(c.text), c.units) << c.text;
}

TEST(LexiconTextTest, EncodesWhatItDecodes)
{
	for (const char16_t character : {u'\x7F', u'\x80', u'\u07FF', u'\u0800', u'\uFFFF'})
		EXPECT_EQ(lexicon::utf8_decode_char(lexicon::first_character(lexicon::utf8_encode_char(character).text())), character);
}

TEST(LexiconTextTest, ReadsDecimalNumbers)
{
	EXPECT_EQ(lexicon::decimal_to_int(""), 0U);
	EXPECT_EQ(lexicon::decimal_to_int("0123"), 123U);
	EXPECT_EQ(lexicon::decimal_to_int("4294967297"), 1U);
	EXPECT_EQ(lexicon::decimal_to_int("4294967295"), std::nullopt);
	EXPECT_EQ(lexicon::decimal_to_int("12a"), std::nullopt);
}

}
