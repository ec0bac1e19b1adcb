#include "results/debug/result_graphviz.hpp"

#include "tests/results/small_page.hpp"
#include "tests/support/files.hpp"

#include <gtest/gtest.h>

#include <cstdlib>
#include <sstream>
#include <string>
#include <string_view>

namespace {

std::int32_t count(std::string_view text, std::string_view part)
{
	std::int32_t nb_found = 0;
	for (std::size_t at = text.find(part); at != std::string_view::npos; at = text.find(part, at + part.size()))
		++nb_found;
	return nb_found;
}

TEST(ResultGraphvizTest, WritesEachElementBeforeTheLinksToIt)
{
	ocr::BasicOCRResult page;
	const ocr::BasicBlob blob = {
		.global_proba = 0.5, .local_proba = 0.853, .distance = 7.0, .value = u"A", .coordinates = {30, 20, 10, 5}, .nb_pixels = 12};
	test_support::fill_page(page, {{{{blob}}}});
	std::ostringstream out;
	ocr::write_result_dot(out, page);
	EXPECT_EQ(out.str(), R"(digraph G {
node [width=.025,height=.0375,fontsize=3];
edge [fontsize=3];
1 [label = "PAGE = A\n" ];
2 [label = "ZONE = A\n" ];
1 -> 2[label = "first zone" ]
3 [label = "LINE 0 = A" ];
4 [label = "WORD 0 = A\nlocal proba= 0.00\nglobal proba= 0.00" ];
5 [label = "BLOB (id=0) \n A\nlocal proba= 0.85\nglobal proba= 0.50\nbbox= [(10.00,5.00) ; (30.00,20.00)]\ndistance to model= 7.00\nnb pixels= 12" ];
4 -> 5[label = "first blob" ]
3 -> 4[label = "first word" ]
2 -> 3[label = "first line" ]
}
)");
}

TEST(ResultGraphvizTest, ReachesEveryElementOnce)
{
	ocr::BasicOCRResult page;
	const test_support::Place place = {{.value = u"\"A\\"}, {.value = u"{B}"}};
	test_support::fill_page(page, {{{place, place}, {place}}, {{place}}});
	test_support::add_table(page);
	test_support::add_table(page);
	const test_support::TemporaryFolder folder;
	const std::filesystem::path file = folder.path / "page.dot";
	ocr::write_result_dot_to_file(file, page);

	const std::string graph = test_support::read_file(file);
	EXPECT_EQ(count(graph, " [label = \"BLOB "), page.blobs.size());
	EXPECT_EQ(count(graph, " [label = \"WORD "), page.words.size());
	EXPECT_EQ(count(graph, " [label = \"LINE "), page.lines.size());
	EXPECT_EQ(count(graph, " [label = \"CELL "), page.cells.size());
	EXPECT_EQ(count(graph, "[label = \"next table\" ]"), 1);
	EXPECT_EQ(count(graph, "[label = \"next line in row\", color = blue  ]"), 2);
	EXPECT_EQ(std::system(("dot -Tsvg " + file.string() + " | xmllint --noout -").c_str()), 0);
}

TEST(ResultGraphvizTest, EscapesLabels)
{
	struct Case
	{
		std::string text;
		std::string label;
	};
	const std::string seventy(70, 'x');
	const std::vector<Case> cases = {
		{R"(a"b\c{d})", R"(a\"b\\c\{d\})"},
		{"\x01\x1f", "1 or l(rc)"},
		{"一\n二", "一\\n二"},
		{"\xff", "chr(255)"},
		{"a\xf0\x9f", "achr(240)chr(159)"},
		{seventy, seventy.substr(0, 61) + "\\n" + seventy.substr(61)},
	};
	for (const Case& test : cases)
		EXPECT_EQ(ocr::escape_graphviz_label(test.text), test.label);
}

}
