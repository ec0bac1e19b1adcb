#include "lexicon/automaton/direct_lookups.hpp"
#include "lexicon/body_reader.hpp"
#include "lexicon/compiler/body_writer.hpp"

#include <gtest/gtest.h>

namespace {

using namespace std::string_literals;
using DictionaryQuery::NodeArray;

TEST(LexiconAutomatonTest, PutsLeavesBeforeLetters)
{
	// Older files hold leaf 98 after the letter 'a'. The five other letters make the search go by halves.
	const NodeArray nodes("x\x40\0\1"
						  "a\0\0\x8\0\x80\0\x62"
						  "c\0\0\x8"
						  "d\0\0\x8"
						  "e\0\0\x8"
						  "f\0\0\x8"
						  "g\x40\0\x8\0\xC0\0\1"s);
	std::string words;
	nodes.for_each_word([&](std::string_view word, const DictionaryQuery::AutomatonNode& end) {
		words += std::string(word.substr(0, word.size() - 1)) + std::to_string(end.child()) + ' ';
	});
	EXPECT_EQ(words, "x98 xa1 xc1 xd1 xe1 xf1 xg1 ");
	for (const char letter : "acdefg"s)
		EXPECT_NE(nodes.find_child(1, letter), nullptr) << letter;
	EXPECT_EQ(nodes.countWordEnds(1), 1);
	EXPECT_EQ(nodes.countWordEnds(9), 0);
}

TEST(LexiconAutomatonTest, RefusesNodesThatMakeNoAutomaton)
{
	const std::pair<const char*, std::string> cases[] = {
		{"a group without an end", "a\x80\0\0"s},
		{"a child beyond the end", "a\x40\0\1"s},
		{"a child inside a group",
			"a\x40\0\2b\x80\xFF\xFE"
			"c\xFF\xFF\xFE"s},
		{"the root below itself", "a\x40\0\0"s},
		{"a circle", "a\x40\0\1b\x40\0\2c\x40\0\1"s},
	};
	for (const auto& [fault, entries] : cases)
		EXPECT_THROW(NodeArray{entries}, lexicon::CorruptedBody) << fault;
	EXPECT_EQ(NodeArray("").find_child(0, 'a'), nullptr);
}

TEST(LexiconAutomatonTest, RefusesMoreNodesThanAFileCanNumber)
{
	lexicon::AutomatonBuilder::Automaton automaton;
	const auto put_state_on_top = [&] {
		std::vector<lexicon::BuilderTransition> transitions;
		for (std::uint16_t byte = 0; byte < 256; ++byte)
			transitions.push_back({{true, byte}, true, automaton.root});
		automaton.root = automaton.states.add(transitions);
	};
	constexpr std::size_t max_group = (1 << 21) - 1;
	for (std::size_t first = 0; first <= max_group; first += 256)
		put_state_on_top();
	std::string body;
	append_automaton(body, automaton);
	EXPECT_EQ(body.size(), (max_group + 1) * 4);
	put_state_on_top();
	EXPECT_THROW(append_automaton(body, automaton), Commom::Exception);
}

TEST(LexiconAutomatonTest, FindsTheSmallFormOfCapitals)
{
	const NodeArray nodes("I\0\0\3i\0\0\3l\x40\0\3l\xFF\xFF\xFE"s); // Il, il, ll
	for (const auto& [word, is_found] :
		{std::pair("IL", true), {"|L", true}, {"Il", false}, {"il", false}, {"I", false}, {"", false}, {"XL", false}})
		EXPECT_EQ(findLowered(nodes, word), is_found) << word;
}

}
