#include "tests/results/page_builder.hpp"

#include <gtest/gtest.h>

#include <sstream>

using namespace page_builder;

namespace {

TEST(ResultTextTest, PutsSpacesWhereTheyBelong)
{
	struct Case
	{
		std::u16string words;
		std::u16string text;
		std::u16string text_with_filter;
	};
	for (const Case& c : std::vector<Case>{
			 {u"AB CD", u"AB CD", u"AB CD"},
			 {u"( x", u"(x", u"(x"},
			 {u"x ,y", u"x,y", u"x,y"},
			 {u"かな カナ", u"かな カナ", u"かなカナ"},
			 {u"漢字 AB", u"漢字 AB", u"漢字AB"},
			 {u"한국 사람", u"한국 사람", u"한국 사람"},
			 {u"AB 〒 CD", u"AB 〒 CD", u"AB〒CD"},
		 }) {
		ocr::BasicOCRResult result;
		const std::int32_t line = add_line(result, c.words);
		EXPECT_EQ(result.get_line_text(line), c.text);
		result.filter_spaces_between_asian_chars = true;
		EXPECT_EQ(result.get_line_text(line), c.text_with_filter);
	}
}

TEST(ResultTextTest, TellsWhetherASpaceFollowsAWord)
{
	ocr::BasicOCRResult result;
	const std::int32_t kana = result.lines[add_line(result, u"かな カナ")].first_word;
	EXPECT_TRUE(result.needs_space_after_word(kana));
	result.filter_spaces_between_asian_chars = true;
	EXPECT_FALSE(result.needs_space_after_word(kana));
	EXPECT_TRUE(result.needs_space_after_word(result.words[kana].next_word)); // the last one
}

TEST(ResultTextTest, EndsWordsWithoutEnd)
{
	ocr::BasicOCRResult result;
	const std::u16string longest(1000, u'a');
	EXPECT_EQ(result.get_word_text(add_word(result, longest)), longest);
	EXPECT_EQ(result.get_word_text(add_word(result, longest + u'b')), longest + u"b...(reached maximum number of blobs in a single word)");
}

TEST(ResultTextTest, PartsTheZonesOfAPage)
{
	ocr::BasicOCRResult result;
	add_text_zone(result, {u"one", u"two"});
	add_zone(result, {.zone_type = ocr::ZoneTypeEnum::ZONE_GRAPHIC});
	add_text_zone(result, {u"three"});
	EXPECT_EQ(result.get_page_text(0, false), u"one\ntwo\n\n\nthree\n");
	const std::u16string rule = std::u16string(41, u'-') + u'\n';
	EXPECT_EQ(result.get_page_text(0, true), u"one\ntwo\n" + rule + rule + u"three\n");
}

TEST(ResultTextTest, LaysOutTables)
{
	const std::vector<Cell> cells{
		{u"a", {0, 2}, {0, 1}},
		{u"b", {0, 1}, {1, 1}},
		{u"c", {1, 1}, {1, 1}},
	};
	const std::u16string expected = u"- + - + \n"
									u"a | b\n"
									u"  + - + \n"
									u"  | c\n"
									u"- + - + \n";
	for (const std::int32_t nb_columns : {2, 0}) { // old files hold cells without columns
		ocr::BasicOCRResult result;
		EXPECT_EQ(result.get_table_zone_text(add_table_zone(result, cells, 2, nb_columns), true), expected);
	}
}

TEST(ResultTextTest, WritesTablesAsHtml)
{
	ocr::BasicOCRResult result;
	std::ostringstream html;
	result.write_tables_as_html(html, true);
	EXPECT_EQ(html.str(), "");

	add_table_zone(result, {{u"a<b", {0, 1}, {0, 2}}}, 1, 2);
	result.write_tables_as_html(html, true);
	EXPECT_EQ(html.str(),
		"<table cellpadding=\"10\" style=\"border-collapse:collapse\">\n"
		"<tr>\n"
		"<td rowspan=\"1\" colspan=\"2\" style=\"border: solid 0; border-left-width:1px; border-right-width:1px; "
		"border-top-width:1px; border-bottom-width:1px\">id: 0 value :a&lt;b\n"
		"</td>\n"
		"</tr>\n"
		"</table>\n");
}

}
