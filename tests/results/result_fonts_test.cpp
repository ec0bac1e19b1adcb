#include "results/font_tables.hpp"
#include "tests/results/page_builder.hpp"

#include <gtest/gtest.h>

using namespace page_builder;

namespace {

TEST(FontTablesTest, FindsSimilarFontsWithinTheTolerances)
{
	ocr::FontAttributeStatistics statistics;
	const ocr::Font font{.size = 110, .stretch = 100};
	EXPECT_EQ(statistics.find(font), -1);
	EXPECT_EQ(statistics.add(font, 3), 0);
	EXPECT_EQ(statistics.add(font, 2), 0);
	EXPECT_EQ(statistics.entries[0].count, 5);

	struct Case
	{
		ocr::Font font;
		std::int32_t found;
	};
	for (const Case& c : std::vector<Case>{
			 {{.size = 112, .stretch = 98}, 0},
			 {{.size = 113, .stretch = 100}, -1},
			 {{.size = 110, .stretch = 97}, -1},
			 {{.italic = true, .size = 110, .stretch = 100}, -1},
		 }) {
		EXPECT_EQ(statistics.find_similar(c.font, 2.0), c.found);
		EXPECT_EQ(statistics.find(c.font), -1);
	}
}

TEST(ResultFontsTest, CountsTheCharactersOfEachFont)
{
	ocr::BasicOCRResult result;
	const std::int32_t zone = add_text_zone(result, {u"ab", u"c"});
	add_table_zone(result, {{u"not counted", {0, 1}, {0, 1}}}, 1, 1);
	const std::int32_t second_line = result.lines[result.zones[zone].first_line].next_line;
	result.blobs[result.words[result.lines[second_line].first_word].first_blob].bold = true;

	const ocr::FontAttributeStatistics statistics = result.get_font_statistics();
	ASSERT_EQ(statistics.entries.size(), 2u);
	EXPECT_EQ(statistics.entries[0].count, 2);
	EXPECT_TRUE(statistics.entries[1].font.bold);
	EXPECT_EQ(result.get_fonts_of_lines(statistics, zone).lines, (std::vector<std::set<std::int32_t>>{{0}, {1}}));

	ocr::FontAttributeStatistics bold_only;
	bold_only.add(statistics.entries[1].font, 1);
	EXPECT_EQ(result.get_fonts_of_lines(bold_only, zone).lines, (std::vector<std::set<std::int32_t>>{{}, {0}}));
}

TEST(ResultFontsTest, LeavesDropCapitalsOut)
{
	ocr::BasicOCRResult result;
	const std::int32_t line = add_line(result, u"Once upon");
	const std::int32_t word = result.lines[line].first_word;
	const std::int32_t dropcap = result.words[word].first_blob;
	result.blobs[dropcap].dropcap = true;
	result.blobs[dropcap].font_size = 500;
	EXPECT_EQ(result.get_line_average_point_size(line), 110.0F);
	EXPECT_EQ(result.get_line_coordinates_without_dropcap(line), (common::Box{90, 10, 10, 0}));

	result.blobs[dropcap].next_blob = -1; // the word is the capital alone
	EXPECT_EQ(result.get_word_coordinates_without_dropcap(word), std::nullopt);
	EXPECT_EQ(result.get_line_coordinates_without_dropcap(line), (common::Box{90, 10, 50, 0}));

	result.words[word].next_word = -1;
	EXPECT_EQ(result.get_line_average_point_size(line), 0.0F);
	EXPECT_EQ(result.get_line_coordinates_without_dropcap(line), (common::Box{90, 10, 0, 0}));
}

}
