#include "search/transducers/composition.hpp"

#include "search/paths/a_star.hpp"
#include "tests/search/pair_model.hpp"
#include "tests/search/readings.hpp"

#include <gtest/gtest.h>

#include <memory>
#include <stdexcept>
#include <utility>
#include <vector>

namespace {

using Models = std::vector<std::shared_ptr<ocr::LanguageModel>>;

double no_opinion(char16_t /*previous*/, char16_t /*next*/)
{
	return 0.5;
}

std::vector<ocr::ArcHandle> list_arcs(ocr::ExplicitWFST& graph, const ocr::NodeHandle& node)
{
	std::vector<ocr::ArcHandle> arcs;
	graph.visit_out_arcs(node, [&](const ocr::ArcHandle& arc) { arcs.push_back(arc); });
	return arcs;
}

class Composition : public testing::Test
{
protected:
	Composition()
	{
		line = page_builder::add_line(text, u"ab");
		const std::int32_t a = text.get_first_blob(text.get_first_word(line));
		readings::add_alternative(text, a, u"x", 0.5, text.get_next_blob(a));
	}

	ocr::ComposedGraphs compose(const Models& step1, const Models& step2) const
	{
		return compose_with_language_models(std::make_shared<ocr::DecisionGraph>(line, text), step1, step2);
	}

	ocr::BasicOCRResult text;
	std::int32_t line;
};

TEST_F(Composition, HasTheArcsThatAllModelsAccept)
{
	const auto refuse_x = [](char16_t /*previous*/, char16_t next) { return next == u'x' ? -1.0 : 0.5; };
	const ocr::ComposedGraphs graphs = compose({make_pair_model(no_opinion)}, {make_pair_model(refuse_x), make_pair_model(no_opinion)});
	const ocr::NodeHandle start = graphs.full_graph->get_start_node();
	EXPECT_EQ(start, graphs.full_graph->get_start_node());
	EXPECT_EQ(start.hash(), graphs.full_graph->get_start_node().hash());
	EXPECT_EQ(list_arcs(*graphs.step1_graph, graphs.step1_graph->get_start_node()).size(), 2U);

	const std::vector<ocr::ArcHandle> arcs = list_arcs(*graphs.full_graph, start);
	ASSERT_EQ(arcs.size(), 1U);
	EXPECT_EQ(graphs.full_graph->get_arc_label(arcs[0]).get_value(), u"a");
	EXPECT_DOUBLE_EQ(graphs.full_graph->get_arc_weight(arcs[0]).value, 0.9 * 0.9);
	EXPECT_EQ(graphs.full_graph->get_node_text(start), "\n\n\n");
}

// A node of the full graph stems from one of the step-1 graph, an arc from an edge of the decision graph.
TEST_F(Composition, LeadsBackToWhatItWasMadeOf)
{
	const Models one = {make_pair_model(no_opinion)};
	const Models two = {make_pair_model(no_opinion), make_pair_model(no_opinion)};
	const std::pair<Models, Models> cases[] = {{{}, {}}, {one, {}}, {{}, two}, {two, one}};
	for (const auto& [step1, step2] : cases) {
		const ocr::ComposedGraphs graphs = compose(step1, step2);
		EXPECT_EQ(graphs.step1_graph == graphs.full_graph, step2.empty());
		EXPECT_EQ(graphs.map.map_to_original_node(graphs.full_graph->get_start_node()), graphs.step1_graph->get_start_node());
		const std::vector<ocr::ArcHandle> arcs = list_arcs(*graphs.full_graph, graphs.full_graph->get_start_node());
		ASSERT_EQ(arcs.size(), 2U);
		EXPECT_EQ(graphs.map.map_arc_to_original_edge(arcs[0]), 1);
		EXPECT_EQ(graphs.map.map_arc_to_original_edge(arcs[1]), 2);
		EXPECT_EQ(graphs.map.map_to_original_node(graphs.full_graph->get_destination(arcs[1])),
			graphs.step1_graph->get_destination(list_arcs(*graphs.step1_graph, graphs.step1_graph->get_start_node())[1]));
	}
}

// The sanitizer tells when a handle outlives its pool.
TEST_F(Composition, SurvivesAModelThatFails)
{
	int nb_calls = 0;
	const auto fail_later = [&](char16_t /*previous*/, char16_t /*next*/) {
		return ++nb_calls < 5 ? 0.5 : throw std::runtime_error("no more");
	};
	const Models models = {make_pair_model(no_opinion), make_pair_model(fail_later)};
	const auto decode = [&] {
		const ocr::ComposedGraphs graphs = compose({models[0]}, {models[1]});
		const ocr::SimpleDistanceToEndMap distances(*graphs.step1_graph);
		compute_shortest_path(*graphs.full_graph, ocr::MappedDistanceToEnd(distances, graphs.map), nullptr);
	};
	EXPECT_THROW(decode(), std::runtime_error);
}

TEST(LanguageModel, ClonesItsModel)
{
	const std::shared_ptr<ocr::LanguageModel> model = make_pair_model(no_opinion);
	const std::shared_ptr<ocr::LanguageModel> copy = model->clone();
	EXPECT_EQ(copy->get_class_name(), "LanguageModelImpl(PairModel)");
	const ocr::NodeHandle start = model->get_start_node();
	EXPECT_FALSE(start.is_empty());
	EXPECT_EQ(copy->get_start_node(), copy->get_start_node());
}

}
