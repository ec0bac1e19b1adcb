#include "foundation/text/utf8.hpp"

#include "foundation/util/text_error.hpp"

#include <gtest/gtest.h>

#include <optional>

namespace {

struct Utf8Case
{
	std::string_view bytes;
	std::optional<std::u16string> text; // none when the bytes are refused
	std::size_t first_length;
	bool is_well_formed;
};

const Utf8Case utf8_cases[] = {
	{"", u"", 0, true},
	{"abc", u"abc", 1, true},
	{"\xC3\xA9x", u"\u00E9x", 2, true},
	{"\xE4\xB8\x80", u"\u4E00", 3, true},
	{"\xED\xA0\xBD", std::u16string(1, char16_t{0xD83D}), 3, true}, // a surrogate
	{"\xF0\x9F\x98\x80x", u"\uFFFDx", 4, true},
	{"a\xF0\x9F", u"a\uFFFD", 1, false}, // cut short, but four bytes are never looked at
	{"\xF0\x9F", u"\uFFFD", 0, false},
	{"\xC0\x80", std::nullopt, 0, true}, // overlong
	{"\xE0\x81\x81", std::nullopt, 0, true},
	{"\x80", std::nullopt, 0, false},
	{"\xF8", std::nullopt, 0, false},
	{"\xE4\xB8", std::nullopt, 0, false},
	{"\xE4\xB8x", std::nullopt, 0, false},
};

TEST(Utf8, DecodesUtf8AndRefusesWhatIsNone)
{
	for (const Utf8Case& c : utf8_cases) {
		SCOPED_TRACE(testing::PrintToString(std::string(c.bytes)));
		if (c.text.has_value())
			EXPECT_EQ(common::decode_utf8(c.bytes), *c.text);
		else
			EXPECT_THROW(common::decode_utf8(c.bytes), common::TextError);
		EXPECT_EQ(common::utf8_sequence_length(c.bytes), c.first_length);
		EXPECT_EQ(common::is_valid_utf8(c.bytes), c.is_well_formed);
	}
}

TEST(Utf8, EveryCodeUnitComesBack)
{
	std::u16string all;
	for (unsigned c = 1; c <= 0xFFFF; ++c)
		all += static_cast<char16_t>(c);
	EXPECT_EQ(common::decode_utf8(common::encode_utf8(all)), all);
	EXPECT_EQ(common::encode_utf8(char16_t{0x4E00}), "\xE4\xB8\x80");
	EXPECT_EQ(common::encode_utf8(std::u16string_view(u"a\0b", 3)), "ab");
}

TEST(Utf8, PathsKeepRareCharacters)
{
	EXPECT_EQ(common::path_from_utf8("\xF0\xA0\x80\x8B.txt").native(), "\xF0\xA0\x80\x8B.txt");
	EXPECT_THROW(common::path_from_utf8("\xFF"), common::TextError);
}

}
