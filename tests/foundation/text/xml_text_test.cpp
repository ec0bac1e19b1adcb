#include "foundation/text/xml_text.hpp"

#include <gtest/gtest.h>

namespace {

TEST(XmlText, EscapesWhatWouldPassForMarkup)
{
	EXPECT_EQ(common::escape_xml_text("<a b=\"&'\">\x1F\n\xC3\xA9"), "&lt;a b=&quot;&amp;'&quot;&gt;&#x1F;\n\xC3\xA9");
	EXPECT_EQ(common::escape_xml_text("abcdefgh", 3), "abcd\nefgh");
}

TEST(XmlText, TextThatIsNotUtf8IsReportedAndEscaped)
{
	testing::internal::CaptureStdout();
	EXPECT_EQ(common::filter_for_xml("<\xFF"), "&lt;\xFF");
	EXPECT_EQ(common::filter_for_xml("<"), "&lt;");
	EXPECT_EQ(testing::internal::GetCapturedStdout(), "error in filter_for_xml with text: <\xFF\n60\n255\ntext is found NOT to be utf8\n");
}

TEST(XmlText, DecodesTheEntitiesThatItKnows)
{
	const std::pair<std::string_view, std::string> cases[] = {
		{"&lt;a b=&quot;&apos;&quot;&gt;", "<a b=\"'\">"},
		{"&amp;amp;", "&amp;"}, // one level alone
		{"&#x41;&#x1F;.", "A\x1F."},
		{"x&#x4E00;y", std::string("x\0y", 3)},
		{"&#x41", "A"},
		{"&#65;", "&#65;"},
		{"&nbsp;", "nbsp;"},
		{"&am", "&am"},
		{"a&", "a"},
	};
	for (const auto& [text, decoded] : cases)
		EXPECT_EQ(common::decode_xml_entities(text), decoded) << text;
	EXPECT_EQ(common::decode_xml_entities("&lt;bcdefgh", 3), "<bcd\nefgh");
}

}
