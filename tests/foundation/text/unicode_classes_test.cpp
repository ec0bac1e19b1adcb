#include "foundation/text/unicode_classes.hpp"

#include <gtest/gtest.h>

namespace {

using common::CharClass;

TEST(UnicodeClasses, FirstRuleThatAppliesGivesTheClass)
{
	const std::pair<char16_t, CharClass> cases[] = {{u'A', CharClass::latin}, {0x2014, CharClass::latin}, {0x2016, CharClass::other},
		{0x3042, CharClass::asian}, {0x3105, CharClass::asian}, {0xAC00, CharClass::asian}, {0xFF21, CharClass::other},
		{0x2460, CharClass::circled_number}, {0x2103, CharClass::symbol}, {0x03B1, CharClass::greek_cyrillic_or_thai},
		{0x0E3F, CharClass::symbol}};
	for (const auto& [c, char_class] : cases)
		EXPECT_EQ(common::get_char_class(c), char_class) << static_cast<int>(c);
}

// The characters are given by number: the tables show them as they look, and many look alike.
TEST(UnicodeClasses, HoldTheirFirstAndLastCharacters)
{
	struct Case
	{
		bool (*is_member)(char16_t);
		std::u16string members;
		std::u16string others;
	};
	const Case cases[] = {
		{common::is_cjk_character, {0x3110, 0x4E00, 0x9FFF, 0xF900}, {0x3042, 0x3200, 0xAC00, 0xFF01}},
		{common::is_small_kana, {0x3041, 0x3061, 0x30EE}, {0x3042, 0x30F5}},
		{common::is_greek, {0x0386, 0x038E, 0x03CE, 0x03D5}, {0x038B, 0x03CF, 0x03D6}},
		{common::is_thai_letter, {0x0E3A, 0x0E4C, 0x0E4E}, {0x0E3F, 0x0E4D}},
		{common::is_dash_like, {0x002D, 0x2015, 0x30FC, 0x4E00}, {0x2014, 0x2212}},
		{common::is_punctuation, {0x0021, 0x3001, 0x3012}, {0x0041, 0x3013, 0xFF0C}},
		{common::is_punctuation_or_symbol, {0xFF0C, 0x3013}, {0xFF21, 0x0041}},
		{common::is_vertical_presentation_form, {0xFE17, 0xFE48}, {0xFE16, 0xFE20, 0xFE49}},
	};
	for (const Case& c : cases) {
		for (const char16_t member : c.members)
			EXPECT_TRUE(c.is_member(member)) << static_cast<int>(member);
		for (const char16_t other : c.others)
			EXPECT_FALSE(c.is_member(other)) << static_cast<int>(other);
	}
}

TEST(UnicodeClasses, LeadToTheOtherFormsOfACharacter)
{
	struct Case
	{
		char16_t (*map)(char16_t);
		char16_t from;
		char16_t to;
	};
	const Case cases[] = {
		{common::swap_kana_size, 0x3041, 0x3042},
		{common::swap_kana_size, 0x3042, 0x3041},
		{common::swap_kana_size, 0x529B, 0x30F5},
		{common::swap_kana_size, 0x30F5, 0x30AB},
		{common::swap_kana_size, 0x624D, 0x30AA},
		{common::swap_kana_size, 0x30AA, 0x30A9},
		{common::swap_kana_size, 0x25A1, 0x25A1},
		{common::fullwidth_to_ascii, 0xFF41, u'a'},
		{common::fullwidth_to_ascii, 0x3000, u' '},
		{common::fullwidth_to_ascii, 0x201D, u'"'},
		{common::fullwidth_to_ascii, 0xFF5F, 0xFF5F},
		{common::fullwidth_alnum_to_ascii, 0xFF08, 0xFF08},
		{common::ascii_to_fullwidth, u' ', u' '},
		{common::ascii_to_fullwidth, u'~', 0xFF5E},
		{common::vertical_form_to_horizontal, 0xFE48, 0xFF3D},
		{common::vertical_form_to_horizontal, 0x23B4, 0xFF3B},
		{common::vertical_form_to_horizontal, 0xE0FC, 0x30FC},
		{common::horizontal_to_vertical_form, 0xFF3D, 0xFE48},
		{common::horizontal_to_vertical_form, u']', 0xFE48},
		{common::horizontal_to_vertical_form, 0xFE59, 0xFE35},
		{common::horizontal_to_vertical_form, 0x30FC, 0x30FC},
	};
	for (const Case& c : cases)
		EXPECT_EQ(c.map(c.from), c.to) << static_cast<int>(c.from);
}

TEST(UnicodeClasses, TellWhatVerticalTextShows)
{
	const std::pair<char16_t, ocr::RotatableChar> cases[] = {
		{u'a', {u'a', true}}, {0x3042, {0x3042, false}}, {0xFF5B, {u'{', true}}, {0xFE5A, {u')', true}}, {0x300C, {0x300C, true}}};
	for (const auto& [c, shown] : cases)
		EXPECT_EQ(common::get_vertical_text_char(c), shown) << static_cast<int>(c);
}

}
