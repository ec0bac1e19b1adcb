#include "search/graph/decision_graph.hpp"

#include "foundation/text/utf8.hpp"
#include "tests/search/readings.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <string>
#include <vector>

namespace {

using page_builder::add_line;
using page_builder::add_text_zone;

// The edges by id, each as "source>target text"; a line break is "/", a space "_".
std::string list_edges(const ocr::DecisionGraph& graph)
{
	std::map<std::int32_t, std::string> edges;
	std::vector<std::int32_t> nodes = {graph.get_start_node()};
	for (std::size_t i = 0; i < nodes.size(); ++i)
		for (const std::int32_t edge : graph.get_out_edges(nodes[i])) {
			const std::int32_t target = graph.get_arc_destination(edge);
			const std::u16string value = graph.get_arc_label(edge).to_wstring();
			edges[edge] = std::to_string(nodes[i]) + ">" + std::to_string(target) + " " +
				(value == u" "           ? "_"
						: value == u"\n" ? "/"
										 : common::encode_utf8(value));
			if (std::find(nodes.begin(), nodes.end(), target) == nodes.end())
				nodes.push_back(target);
		}
	std::string list;
	for (const auto& [edge, text] : edges)
		list += (list.empty() ? "" : ", ") + text;
	return list;
}

TEST(DecisionGraph, HasItsEdgesFromTheEndOfTheTextToItsStart)
{
	ocr::BasicOCRResult text;
	const std::int32_t line = add_line(text, u"ab c");
	const std::int32_t a = text.get_first_blob(text.get_first_word(line));
	readings::add_alternative(text, a, u"x", 0.5, text.get_next_blob(a));
	text.blobs[readings::add_alternative(text, a, u"H", 0.5, -1)].is_rotated = true; // covers "ab"

	EXPECT_EQ(list_edges(ocr::DecisionGraph(line, text)), "3>0 c, 2>3 _, 4>2 b, 4>3 b, 1>2 rotated(H), 1>3 rotated(H), 1>4 x, 1>4 a");
	EXPECT_EQ(list_edges(ocr::DecisionGraph(-1, text)), "");
}

TEST(DecisionGraph, BreaksBetweenLines)
{
	ocr::BasicOCRResult text;
	add_text_zone(text, {u"a", u"b", u"c"});
	EXPECT_EQ(list_edges(ocr::DecisionGraph(text)), "5>0 c, 4>5 /, 3>4 b, 2>3 /, 1>2 a");
}

TEST(DecisionGraph, PassesOverLinesAndWordsWithoutBlobs)
{
	ocr::BasicOCRResult text;
	const std::int32_t zone = add_text_zone(text, {u"", u"a b c", u"", u"d", u""});
	const std::int32_t line = text.get_next_line(text.get_first_line(zone));
	text.words[text.get_next_word(text.get_first_word(line))].first_blob = -1;
	EXPECT_EQ(list_edges(ocr::DecisionGraph(line, text)), "3>0 c, 2>3 _, 1>2 a, 1>3 a");
	EXPECT_EQ(list_edges(ocr::DecisionGraph(text)), "3>0 d, 2>3 /, 5>2 c, 4>5 _, 1>4 a, 1>5 a");
	EXPECT_EQ(list_edges(ocr::DecisionGraph(ocr::BasicOCRResult())), "");
}

// A result whose lines may have other readings.
struct TextWithLineAlternates : ocr::BasicOCRResult
{
	std::int32_t get_next_alternate_line(std::int32_t line) const override
	{
		const auto found = alternates.find(line);
		return found == alternates.end() ? -1 : found->second;
	}
	std::map<std::int32_t, std::int32_t> alternates;
};

TEST(DecisionGraph, LeadsAlternateLinesAndWordsToOneSuccessor)
{
	TextWithLineAlternates text;
	const std::int32_t zone = add_text_zone(text, {u"a", u"b"});
	const std::int32_t first = text.get_first_line(zone);
	const std::int32_t alternate = add_line(text, u"x");
	text.lines[alternate].next_line = text.get_next_line(first);
	text.alternates[first] = alternate;
	const std::int32_t word = text.get_first_word(first);
	text.words[word].first_alternate = page_builder::add_word(text, u"y");
	EXPECT_EQ(list_edges(ocr::DecisionGraph(text)), "3>0 b, 2>3 /, 4>3 /, 1>4 x, 1>2 y, 1>2 a");
}

TEST(DecisionGraph, TakesTheProbabilityOfAWordOnce)
{
	ocr::BasicOCRResult text;
	const std::int32_t line = add_line(text, u"ab c");
	const std::int32_t word = text.get_first_word(line);
	text.words[word].local_proba = 0.5;
	const std::int32_t a = text.get_first_blob(word);
	text.blobs[a].local_proba = 0.8;
	readings::add_alternative(text, a, u"x", 0.6, text.get_next_blob(a));

	const ocr::DecisionGraph graph(line, text);
	EXPECT_EQ(graph.get_arc_weight(5), (ocr::DecisionGraphWeight{0.8 * 0.5, 20}));
	EXPECT_EQ(graph.get_arc_weight(4), (ocr::DecisionGraphWeight{0.6 * 0.5, 20}));
	EXPECT_EQ(graph.get_arc_weight(2), (ocr::DecisionGraphWeight{0.9, 20})); // b
	EXPECT_EQ(graph.get_arc_weight(1), (ocr::DecisionGraphWeight{1.0, 0}));  // the space
	EXPECT_EQ(graph.get_final_weight(0), (ocr::DecisionGraphWeight{1.0, 0}));
	EXPECT_EQ(graph.get_final_weight(1), (ocr::DecisionGraphWeight{0.0, 1000000}));
}

TEST(DecisionGraph, FollowsTheMergeOfTwoWords)
{
	ocr::BasicOCRResult text;
	add_text_zone(text, {u"a b", u"c"});
	ocr::DecisionGraph graph(text);
	const auto list_ids = [&] {
		std::string ids;
		for (std::int32_t edge = 0; edge < 6; ++edge)
			ids += std::to_string(graph.get_edge_first_id(edge)) + std::to_string(graph.get_edge_second_id(edge)) + " ";
		return ids;
	};
	// c, line break, b, space, a twice
	EXPECT_EQ(list_ids(), "22 01 11 01 00 00 ");
	graph.replace_id_in_edges(1, 0);
	EXPECT_EQ(list_ids(), "22 01 10 00 00 00 ");
	graph.replace_id_in_edges(0, 7);
	EXPECT_EQ(list_ids(), "22 01 17 77 07 07 ");
}

TEST(DecisionGraph, IsBuiltWithoutDeepRecursion)
{
	ocr::BasicOCRResult text;
	const std::int32_t line = add_line(text, std::u16string(100'000, u'a'));
	const ocr::DecisionGraph graph(line, text);
	EXPECT_EQ(graph.get_out_edges(graph.get_start_node()), std::vector{99'999});
}

TEST(DecisionGraph, DescribesItsWeights)
{
	ocr::BasicOCRResult text;
	const std::int32_t line = add_line(text, u"a b");
	const std::int32_t word = text.get_first_word(line);
	text.words[word].local_proba = 1.0;
	text.blobs[text.get_first_blob(word)].engine_type = ocr::EngineType::KALVANE;
	const ocr::DecisionGraph graph(line, text);
	EXPECT_EQ(graph.get_arc_weight_text(2),
		"OCR weight= 9.000000000000000e-1 ( nb pixels=20)\n distance= 0 \n bbox= max = [10 ; 10] ; min = [0 ; 0]\nrecognized by KALVANE "
		"engine");
	EXPECT_EQ(graph.get_arc_weight_text(1),
		"OCR weight= 1.000000000000000 ( nb pixels=0)\n distance= -1 \n bbox= max = [0 ; 0] ; min = [0 ; 0]\nrecognized by UNKNOWN engine");
	EXPECT_EQ(graph.get_final_weight_text(1), "OCR final weight= 0 ( nb pixels=1000000)");
}

}
