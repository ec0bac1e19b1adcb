#include "foundation/text/character_set.hpp"

#include "foundation/util/text_error.hpp"

#include <gtest/gtest.h>

#include <sstream>

namespace {

struct ParserCase
{
	std::u16string_view text;
	bool also_rotated;
	std::u16string entries; // as the set tells them
};

const ParserCase parser_cases[] = {
	{u"ab", false, u" ab"}, {u"ab", true, u" arotated(a)brotated(b)"}, // the space stays upright
	{u"// c\nb\r\n//d", false, u" b"}, {u"a // b", false, u" /ab"}, {u"rotated(ー)\tr", false, u" rーrotated(ー)"}, // upright, too
};

TEST(CharacterSet, IsReadFromAText)
{
	for (const ParserCase& c : parser_cases)
		EXPECT_EQ(CharacterSet(c.text, c.also_rotated).to_string(false, true), c.entries);
	for (const std::u16string_view text : {u"rotated(", u"rotated(a", u"rotated(ab)"})
		EXPECT_THROW(CharacterSet(text, false), common::TextError);
}

TEST(CharacterSet, EmptyTextAcceptsAll)
{
	const CharacterSet set(u"", false);
	EXPECT_TRUE(set.contains({u'一', true}));
	EXPECT_EQ(set.to_string(true, true), u"");
}

TEST(CharacterSet, IsWrittenByCharacterOrByForm)
{
	CharacterSet set(false);
	set.add({u'一', false});
	set.add({u'ー', true});
	set.add({u'丁', false});
	set.add({u'丁', true});
	EXPECT_EQ(set.to_string(true, true), u"ー一丁");
	EXPECT_EQ(set.to_string(false, false), u"rotated(ー)\n一丁rotated(丁)\n");
}

TEST(CharacterSet, FullSetsHoldEveryCharacter)
{
	const CharacterSet full(true);
	const CharacterSet ab(u"ab", false);
	const CharacterSet bc(u"bc", false);
	EXPECT_EQ((ab & bc).to_string(true, true), u" b");
	EXPECT_EQ((full & ab).to_string(true, true), u" ab");
	EXPECT_EQ((ab & full).to_string(true, true), u" ab");
	EXPECT_TRUE((full & full).contains({u'z', false}));
	EXPECT_FALSE((full & CharacterSet(false)).contains({u'a', false}));
	EXPECT_EQ((ab | bc).to_string(true, true), u" abc");
	EXPECT_TRUE((ab | full).contains({u'z', true}));
}

TEST(RotatableChar, IsPrintedWithItsRotation)
{
	std::ostringstream out;
	out << ocr::RotatableChar{u'é'} << ocr::RotatableChar{u'ー', true};
	EXPECT_EQ(out.str(), "érotated(ー)");
}

}
