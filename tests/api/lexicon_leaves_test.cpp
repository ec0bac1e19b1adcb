#include "tests/api/lexicon_fixture.hpp"

#include <map>

namespace {

using test_support::read_file;
using namespace std::string_literals;

const std::string attributes = "Attributes of the words\n#gender: masculine, feminine\n#number: singular, plural\n";

class LexiconLeavesTest : public LexiconTest
{
protected:
	std::string merge(const std::string& first, const std::string& second) const
	{
		const bool merged = lex_mergeSourceFiles(write("attributes", attributes).c_str(), write("first", first).c_str(),
								write("second", second).c_str(), path("merged").c_str()) == 1;
		return merged ? read_file(path("merged")) : lex_getLastError();
	}

	std::string build_error(const std::string& source, const std::string& attribute_text = attributes) const
	{
		return build(source, path("out"), write("attributes", attribute_text).c_str()) ? "built" : lex_getLastError();
	}
};

// "masculine singular, feminine plural" for a word with two leaves.
std::string values_of(const Lexicon& lexicon, const std::string& word, std::initializer_list<const char*> names = {"gender", "number"})
{
	LexLeafList* list = nullptr;
	const std::int32_t nb_leaves = lex_getLeafArray(lexicon.get(), word.c_str(), &list);
	const Owned<LexLeafList> owned(list);
	std::string values;
	for (std::int32_t i = 0; i < nb_leaves; ++i) {
		values += i > 0 ? "," : "";
		for (const char* name : names) {
			values += values.empty() ? "" : " ";
			values += Owned<char>(lex_getAttributeValue(lexicon.get(), list, i, name)).get();
		}
	}
	return values;
}

TEST_F(LexiconLeavesTest, AnswersTheLeavesOfWords)
{
	const Lexicon lexicon = make_with_leaves("$ capitalize\n"
											 "\n  # gender : masculine\n\n#number singular\nchat\nmort\n"
											 "#number plural\nchats\n"
											 "#gender:: feminine\nmortes\n"
											 "#number singular\nmort\n  # gender masculine\n\ntour",
		attributes);
	EXPECT_EQ(values_of(lexicon, "chat"), "masculine singular");
	EXPECT_EQ(values_of(lexicon, "CHAT"), "masculine singular");
	EXPECT_EQ(values_of(lexicon, "mort"), "masculine singular, feminine singular");
	EXPECT_EQ(values_of(lexicon, "tour"), "feminine singular");
	EXPECT_EQ(values_of(lexicon, "mor"), "");
	EXPECT_EQ(values_of(lexicon, "  # gender masculine"), "feminine singular"); // after a header only the first byte counts
	EXPECT_EQ(lex_nbLeaves(lexicon.get(), "mort"), 2);
	EXPECT_EQ(lex_nbLeaves(lexicon.get(), "mor"), 0);
	EXPECT_EQ(lex_find_fast(lexicon.get(), "mort"), 0);

	LexLeafList* list = nullptr;
	ASSERT_EQ(lex_getLeafArray(lexicon.get(), "mort", &list), 2);
	const Owned<LexLeafList> owned(list);
	EXPECT_EQ(lex_getIndexAttributeValue(lexicon.get(), list, 1, 0), 1);
	EXPECT_EQ(lex_getIndexAttributeValue(lexicon.get(), list, 1, 2), -1);
	EXPECT_EQ(lex_getIndexAttributeValue(lexicon.get(), list, 2, 0), 0);
	EXPECT_EQ(lex_getAttributeValue(lexicon.get(), list, 2, "gender"), nullptr);
	EXPECT_STREQ(Owned<char>(lex_getAttributeValue(lexicon.get(), list, 0, "Gender")).get(), "");

	LexWordList* words = nullptr;
	EXPECT_EQ(lex_find_max_distance(lexicon.get(), "mort", 1, &words), 0);
	lex_deleteList(words);
	EXPECT_STREQ(lex_getLastError(), "not implemented");
}

// Leaf numbers have their own place in the file: 97 is no 'a', and 257 is not 1.
TEST_F(LexiconLeavesTest, TellsHundredsOfLeavesApart)
{
	std::string source;
	std::map<std::string, std::string> expected;
	const auto add_block = [&](const std::string& gender, const std::string& number, const std::string& shade) {
		const std::string leaf = gender + ' ' + number + ' ' + shade;
		source += "#gender " + gender + "\n#number " + number + "\n#shade " + shade + '\n';
		for (const std::string& word : {gender + shade.back(), "common"s, "commona"s}) {
			source += word + '\n';
			expected[word] += expected[word].empty() ? leaf : ", " + leaf;
		}
	};
	std::string with_shades = attributes + "#shade:";
	for (int i = 0; i < 75; ++i) {
		const std::string shade = std::to_string(i);
		with_shades += shade + ',';
		for (const char* gender : {"masculine", "feminine"})
			for (const char* number : {"singular", "plural"})
				add_block(gender, number, shade);
	}
	const std::string file = path("leaves.lex");
	ASSERT_TRUE(build(source, file, write("attributes", with_shades + '\n').c_str())) << lex_getLastError();
	LexHandle* handle = nullptr;
	ASSERT_EQ(lex_load(file.c_str(), 1, &handle), 1) << lex_getLastError();
	const Lexicon lexicon(handle);
	EXPECT_EQ(lex_nbLeaves(handle, "common"), 300);
	for (const auto& [word, values] : expected)
		EXPECT_EQ(values_of(lexicon, word, {"gender", "number", "shade"}), values) << word;
}

TEST_F(LexiconLeavesTest, TellsWhatIsWrongWithTheBlocks)
{
	const std::string incomplete = "Error while building the leave's structure. Check the syntax of the file and try again.";
	const std::string first = "#gender masculine\n#number singular\na\n";
	EXPECT_EQ(build_error("#gender masculine\na\n"), incomplete);
	EXPECT_EQ(build_error("#gender:masculine\n#number singular\na\n"), incomplete);
	EXPECT_EQ(build_error("a\n"), incomplete);
	EXPECT_EQ(build_error("a\n", ""), "built");
	EXPECT_EQ(build_error(first + "#number plural\nb\n#number singular\n"),
		"The software found a leaf definition that already exists previously in the file," + std::string(37, ' ') +
			"Please group the words with the same definition under the same definition leaf.");
}

TEST_F(LexiconLeavesTest, LimitsTheNumberOfLeaves)
{
	constexpr int max_leaves = 56535;
	constexpr int nb_values = 256;
	std::string values;
	for (int i = 0; i < nb_values; ++i)
		values += std::to_string(i) + ',';
	const std::string numbers = "#high: " + values + "\n#low: " + values;
	std::string source;
	for (int i = 0; i <= max_leaves; ++i)
		source += "#high " + std::to_string(i / nb_values) + "\n#low " + std::to_string(i % nb_values) + "\na\n";
	EXPECT_EQ(build_error(source, numbers),
		"The limit of 56535 different leaves has been reached" + std::string(38, ' ') + "The application can not manage so much leaves.");
	source.resize(source.rfind("#high"));
	const Lexicon lexicon = make_with_leaves(source, numbers);
	EXPECT_EQ(lex_nbLeaves(lexicon.get(), "a"), max_leaves);
}

// The compiler takes the last of two equal names, a merge the first.
TEST_F(LexiconLeavesTest, TakesRepeatedNames)
{
	const Lexicon lexicon = make_with_leaves("#n b\nword\n", "#n: b, a, b\n");
	LexLeafList* list = nullptr;
	ASSERT_EQ(lex_getLeafArray(lexicon.get(), "word", &list), 1);
	EXPECT_EQ(lex_getIndexAttributeValue(lexicon.get(), Owned<LexLeafList>(list).get(), 0, 0), 2);

	const std::string source = write("source", "#n b\nword\n");
	const std::string repeated = write("attributes", "#n: a\n#n: b\n");
	EXPECT_EQ(lex_mergeSourceFiles(repeated.c_str(), source.c_str(), source.c_str(), path("merged").c_str()), 0);
	EXPECT_EQ(lex_getLastError(), "The attribute value b does not exist in file " + source);
}

TEST_F(LexiconLeavesTest, MergesSources)
{
	struct Case
	{
		std::string first, second, merged;
	};
	const std::string masculine = "# gender : masculine\n";
	const std::string singular = "# number : singular\n";
	const std::string word = "#gender masculine\n#number singular\na\n";
	const Case cases[] = {
		{"$ accent\n#gender:masculine\n\n# number singular\nb\n\na \n#number plural\nc\n", "\n$$ accent x\n" + word + "d",
			"$ accent\n" + masculine + singular + "a\na \nb\nd\n" + masculine + "# number : plural\nc\n"},
		{"$ capitalize\n$ accent\n" + word, "$ accent\n$ capitalize\n" + word,
			"You can not merge two files that don't apply the same rules in the same order"},
		{"$ $\n" + word, word, "Syntax error in a rule definition. The line $ $ is not correct"},
		{word, "#gendre masculine\n", "The attribute gendre does not exist in file " + path("second")},
		{"#gender neuter\n", word, "The attribute value neuter does not exist in file " + path("first")},
		{word, "#gender masculine\na\n", "Syntaw error : You must define all attributes defined in the attributes definition file"},
	};
	for (const Case& c : cases)
		EXPECT_EQ(merge(c.first, c.second), c.merged);

	const std::string source = write("source", word);
	const std::string attribute_file = write("attributes", attributes);
	EXPECT_EQ(lex_mergeSourceFiles(attribute_file.c_str(), source.c_str(), source.c_str(), "/dev/full"), 0);
	EXPECT_STREQ(lex_getLastError(), "Impossible to open this file : /dev/full");
}

// An uncompiled lexicon repeats the header before each word. Merging it with itself brings the blocks together again.
TEST_F(LexiconLeavesTest, MergesWhatWasUncompiled)
{
	const std::string source = "$ accent\n# gender : masculine\n# number : singular\na\nab\n# gender : feminine\n# number : singular\na\n";
	ASSERT_EQ(lex_uncompile(make_with_leaves(source, attributes).get(), path("uncompiled").c_str()), 1);
	const std::string uncompiled = read_file(path("uncompiled"));
	EXPECT_EQ(uncompiled.substr(0, uncompiled.find("ab\n")),
		"$ accent\n# gender : masculine\n# number : singular\na\n# gender : feminine\n# number : singular\na\n"
		"# gender : masculine\n# number : singular\n");
	EXPECT_EQ(merge(uncompiled, uncompiled), source);
}

}
