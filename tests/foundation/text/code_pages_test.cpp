#include "foundation/text/code_pages.hpp"

#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

namespace {

using common::Encoding;

struct CodeCase
{
	Encoding encoding;
	std::uint16_t code;
	ocr::RotatableChar character;
};

const CodeCase code_cases[] = {
	{Encoding::ENCODING_UNICODE, 0x4E00, {0x4E00}},
	{Encoding::ENCODING_JAPANESE_SJIS, 0x82A0, {0x3042}},
	{Encoding::ENCODING_JAPANESE_SJIS, 0x0041, {u'A'}},
	{Encoding::ENCODING_JAPANESE_SJIS, 0x00B1, {0xFF71}},
	{Encoding::ENCODING_JAPANESE_SJIS, 0x8740, {0x2460}},
	{Encoding::ENCODING_JAPANESE_SJIS, 0xFA40, {0x2170}},
	{Encoding::ENCODING_JAPANESE_SJIS, 0x815F, {0xFF3C}},
	{Encoding::ENCODING_JAPANESE_SJIS, 0x8160, {0xFF5E}},
	{Encoding::ENCODING_JAPANESE_SJIS, 0xF040, {0}}, // a row without characters
	{Encoding::ENCODING_JAPANESE_JIS, 0x2422, {0x3042}},
	{Encoding::ENCODING_JAPANESE_JIS, 0x2140, {0x005C}},
	{Encoding::ENCODING_JAPANESE_JIS, 0x2141, {0x301C}},
	{Encoding::ENCODING_JAPANESE_JIS, 0x2120, {0}},
	{Encoding::ENCODING_JAPANESE_JIS, 0x217F, {0}},
	{Encoding::ENCODING_JAPANESE_JIS, 0x24A4, {0}}, // a low byte beyond the set
	{Encoding::ENCODING_JAPANESE_JIS_WITH_VENDOR_EXTENSION, 0x2248, {0x30FC, true}},
	{Encoding::ENCODING_JAPANESE_JIS_WITH_VENDOR_EXTENSION, 0x226E, {0xFE35}},
	{Encoding::ENCODING_JAPANESE_JIS_WITH_VENDOR_EXTENSION, 0x2422, {0x3042}},
	{Encoding::ENCODING_KOREAN_KSC, 0xB0A1, {0xAC00}},
	{Encoding::ENCODING_CHINESE_GB, 0xB0A1, {0x554A}},
	{Encoding::ENCODING_CHINESE_BIG5, 0xA440, {0x4E00}},
	{Encoding::ENCODING_CHINESE_BIG5, 0xC6A1, {0}},
	{Encoding::ENCODING_CHINESE_BIG5, 0xC940, {0x4E42}},
	{Encoding::ENCODING_WINDOWS_1256, 0x12C7, {0x0627}},
	{Encoding::ENCODING_WINDOWS_1256, 0x0080, {0x20AC}},
	{Encoding::ENCODING_UTF8, 0x0041, {0}},
};

TEST(CodePages, HoldTheCharactersOfTheirEncodings)
{
	for (const CodeCase& c : code_cases) {
		EXPECT_EQ(common::convert_legacy_encoding(c.encoding, c.code), c.character)
			<< "encoding " << static_cast<int>(c.encoding) << ", code " << c.code;
	}
}

TEST(CodePages, UnknownHighBytesAreRefused)
{
	const struct
	{
		Encoding encoding;
		std::uint16_t code;
		std::string message;
	} cases[] = {
		{Encoding::ENCODING_JAPANESE_SJIS, 0xA0A0, "error caracter conversion from SJIS to unicode failed"},
		{Encoding::ENCODING_KOREAN_KSC, 0x8041, "error caracter conversion from KSC to unicode failed"},
		{Encoding::ENCODING_CHINESE_GB, 0xFF41, "error caracter conversion from BG to unicode failed"},
		{Encoding::ENCODING_CHINESE_BIG5, 0x0141, "error caracter conversion from BIG5 to unicode failed"},
		{Encoding::ENCODING_JAPANESE_JIS, 0x2D21, "error caracter conversion from JIS to unicode failed. original code was: 11553"},
	};
	for (const auto& c : cases)
		EXPECT_EQ(test_support::error_of([&] { common::convert_legacy_encoding(c.encoding, c.code); }), c.message);
}

TEST(CharVariants, AreOtherShapesOfAnIdeograph)
{
	EXPECT_EQ(common::get_char_variants(u'龙'), u"竜龍龒");
	EXPECT_EQ(common::get_char_variants(u'龟'), u"亀龜");
	EXPECT_EQ(common::get_char_variants(u'あ'), u"");
	EXPECT_EQ(common::get_char_variants(0xFFFF), u"");
}

}
