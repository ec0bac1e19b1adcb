#include "results/interfaces/enumerations.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

TEST(EnumerationsTest, ConvertsBothWays)
{
	EXPECT_EQ(enums::EnumToString<ocr::ZoneTypeEnum>::instance().name(ocr::ZoneTypeEnum::ZONE_TABLE), "ZONE_TABLE");
	EXPECT_EQ(enums::string_to_enum<ocr::ZoneTypeEnum>("ZONE_BARCODE"), ocr::ZoneTypeEnum::ZONE_BARCODE);
	EXPECT_EQ(enums::string_to_enum<common::FontFamilyTag>("Tw Cen MT"), common::FontFamilyTag::tw_cen_mt);
	EXPECT_EQ(enums::EnumToString<common::LanguageTag>::instance().name(static_cast<common::LanguageTag>(14)), "");
}

TEST(EnumerationsTest, EveryFontFamilyHasAName)
{
	const auto& families = enums::EnumToString<common::FontFamilyTag>::instance().values();
	ASSERT_EQ(families.size(), 34u);
	EXPECT_EQ(families.back(), common::FontFamilyTag::unknown);
}

TEST(EnumerationsTest, ListsLanguagesByNumber)
{
	const auto& languages = enums::EnumToString<common::LanguageTag>::instance().values();
	EXPECT_EQ(languages.size(), 132u);
	const auto arabic = std::find(languages.begin(), languages.end(), common::LanguageTag::ARABIC);
	ASSERT_NE(arabic, languages.end());
	EXPECT_EQ(*(arabic - 1), common::LanguageTag::TCHINESE);
	EXPECT_EQ(*(arabic + 1), common::LanguageTag::QUECHUA);
}

TEST(EnumerationsTest, TellsWhichNamesItKnows)
{
	EXPECT_EQ(test_support::error_of([] { enums::string_to_enum<ocr::ZoneTypeEnum>("ZONE_PICTURE"); }),
		"could not convert string to enum: bad value \n"
		"got: ZONE_PICTURE\n"
		"expected one of: ZONE_TEXT ZONE_GRAPHIC ZONE_TABLE ZONE_BARCODE ");
}

}
