#include "search/paths/graphviz_export.hpp"

#include "tests/search/pair_model.hpp"
#include "tests/search/readings.hpp"
#include "tests/support/files.hpp"

#include <boost/regex.hpp>
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <vector>

namespace {

// Where the arcs of a file lead, as "1>2 a red 3": the nodes, the label's first word, colour and width.
std::vector<std::string> list_arcs(const std::filesystem::path& path)
{
	const boost::regex arc(R"re((\d+) -> (\d+) \[label= "label= (\S+?)[ \\].*", color = (\w+), penwidth = (\S+)\])re");
	std::vector<std::string> arcs;
	std::ifstream file(path);
	for (std::string line; std::getline(file, line);)
		if (boost::smatch parts; boost::regex_match(line, parts, arc))
			arcs.push_back(parts.format("$1>$2 $3 $4 $5"));
	return arcs;
}

int draw(const std::filesystem::path& path)
{
	return std::system(("dot -Tsvg " + path.string() + " | xmllint --noout -").c_str());
}

class GraphVizExport : public testing::Test
{
protected:
	// The first character may also be an x or a y.
	std::int32_t add_line_with_alternatives(std::u16string_view characters)
	{
		const std::int32_t line = page_builder::add_line(text, characters);
		const std::int32_t first = text.get_first_blob(text.get_first_word(line));
		readings::add_alternative(text, first, u"x", 0.5, text.get_next_blob(first));
		readings::add_alternative(text, first, u"y", 0.4, text.get_next_blob(first));
		return line;
	}

	const test_support::TemporaryFolder temporary;
	const std::filesystem::path folder = temporary.path;
	ocr::BasicOCRResult text;
};

TEST_F(GraphVizExport, WritesTheLastArcOfANodeFirst)
{
	const std::int32_t line = page_builder::add_line(text, u"a b");
	ocr::export_decision_graph(folder / "graph.dot", std::make_shared<ocr::DecisionGraph>(line, text));
	EXPECT_EQ(list_arcs(folder / "graph.dot"),
		(std::vector<std::string>{"1>2 a blue 0.75", "2>3 b blue 0.75", "1>4 a blue 0.75", "4>2 SPACE_ONE blue 0.75"}));
	EXPECT_EQ(draw(folder / "graph.dot"), 0);
}

TEST_F(GraphVizExport, LeavesOutMostOfWhatWasNotRead)
{
	const std::int32_t line = add_line_with_alternatives(u"ab");
	const auto graph = compose_with_language_models(std::make_shared<ocr::DecisionGraph>(line, text), {}, {}).full_graph;
	const ocr::SimpleDistanceToEndMap distances(*graph);
	const ocr::ShortestPathResult search = compute_shortest_path(*graph, distances, nullptr);
	const std::vector<std::string> most_arcs_written[] = {
		{"1>2 a red 3", "2>3 b red 3"},
		{"1>2 x blue 0.75", "2>3 b red 3", "1>2 a red 3"},
		{"1>2 y blue 0.75", "2>3 b red 3", "1>2 x blue 0.75", "1>2 a red 3"},
	};
	for (std::int32_t max_other_arcs = 0; max_other_arcs < 3; ++max_other_arcs) {
		export_graph(folder / "graph.dot", *graph, {.search = &search, .distances = &distances, .max_other_arcs = max_other_arcs});
		EXPECT_EQ(list_arcs(folder / "graph.dot"), most_arcs_written[max_other_arcs]);
	}
}

TEST_F(GraphVizExport, DrawsCompositions)
{
	const std::int32_t line = add_line_with_alternatives(u"ab\"");
	const std::vector<std::shared_ptr<ocr::LanguageModel>> models = {make_pair_model([](char16_t, char16_t) { return 0.5; })};
	const ocr::ComposedGraphs graphs = compose_with_language_models(std::make_shared<ocr::DecisionGraph>(line, text), models, models);
	const ocr::SimpleDistanceToEndMap distances(*graphs.step1_graph);
	const ocr::MappedDistanceToEnd estimate(distances, graphs.map);
	const ocr::ShortestPathResult search = compute_shortest_path(*graphs.full_graph, estimate, nullptr);

	export_graph(folder / "step1.dot", *graphs.step1_graph, {.distances = &distances, .max_other_arcs = 0});
	EXPECT_EQ(list_arcs(folder / "step1.dot"), (std::vector<std::string>{"1>2 a green 1", "2>3 b green 1", R"(3>4 \" green 1)"}));
	export_graph(folder / "full.dot", *graphs.full_graph, {.search = &search, .distances = &estimate, .max_other_arcs = 0});
	EXPECT_EQ(list_arcs(folder / "full.dot"),
		(std::vector<std::string>{
			"1>2 y red 0.75", "2>3 b green 1", R"(3>4 \" red 3)", "1>5 x red 0.75", "5>3 b green 1", "1>6 a red 3", "6>3 b red 3"}));
	EXPECT_EQ(draw(folder / "step1.dot"), 0);
	EXPECT_EQ(draw(folder / "full.dot"), 0);
}

}
