#include "search/models/bigram_model.hpp"

#include "sample_engine/hash_tables.hpp"
#include "tests/search/models/labels.hpp"
#include "tests/search/models/model_ressources.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

#include <cmath>

namespace {

class BigramModel : public testing::Test
{
protected:
	BigramModel()
	{
		ocr::Bigrams bigrams;
		bigrams.skipSpaces_ = true;
		bigrams.bigramsMap_ = sample::make_hash_table(std::vector<std::pair<std::pair<char16_t, char16_t>, float>>{
			{{u'a', u'b'}, 0.05F}, {{u'b', u'c'}, 0.004F}, {{u'x', u'y'}, -1.0F}});
		model.settings.bigram_file_name = "ressource.bin";
		model.settings.skip_spaces_bigrams = false; // the table's own setting holds
		attach(model, bigrams);
	}

	double weigh(std::u16string_view before, std::u16string_view text)
	{
		return model.get_transition_weight(find_arc(model, follow(model, labels, before), labels.add(text))).value;
	}

	static double fit(double proba) { return 0.5 / (1.0 + std::exp(-90.0 * proba + 0.4)); }

	Labels labels;
	ocr::BigramModel model;
};

TEST_F(BigramModel, WeighsByPairs)
{
	const double ab = fit(0.05F);
	const double bc = fit(0.004F);
	const struct
	{
		std::u16string_view before;
		std::u16string_view text;
		double weight;
	} cases[] = {
		{u"", u"a", 0.5}, {u"a", u"b", ab}, {u"a", u"c", fit(0.0)}, {u"a ", u"b", ab}, {u"a", u" ", 0.5}, {u"a", u"\n", 0.5},
		{u"a\n", u"b", 0.5}, {u"", u"abc", fit((0.05F + 0.004F) / 2.0)},
		{u"a", u"bc", (ab + bc) / 2.0}, // what is in the text can lower the weight,
		{u"b", u"ab", fit(0.0)},        // not raise it
		{u"x", u"y", 0.0},              // a forbidden pair
	};
	for (const auto& expected : cases)
		EXPECT_NEAR(weigh(expected.before, expected.text), expected.weight, 1e-7) << &expected - cases;
	model.settings.min_proba = 0.3;
	EXPECT_EQ(weigh(u"a", u"c"), 0.3);
}

TEST_F(BigramModel, RemembersWhatWentBefore)
{
	EXPECT_EQ(follow(model, labels, u"ab"), (ocr::BigramNode{u'b', 0.05F}));
	EXPECT_EQ(follow(model, labels, u"ab "), (ocr::BigramNode{u'b', 0.05F}));
	EXPECT_EQ(follow(model, labels, u"ab\n"), (ocr::BigramNode{0, 0.0}));
	model.settings.skip_spaces_bigrams = false;
	EXPECT_EQ(follow(model, labels, u"ab "), (ocr::BigramNode{u' ', 0.5}));
	EXPECT_EQ(weigh(u"a ", u"b"), fit(0.5));
}

TEST_F(BigramModel, ExplainsItself)
{
	EXPECT_EQ(model.get_weight_text(find_arc(model, follow(model, labels, u"a"), labels.add(u" "))), "bigram model weight [0] = 0.5");
	EXPECT_EQ(model.get_weight_text(find_arc(model, follow(model, labels, u"b"), labels.add(u"a"))),
		"bigram model weight [ba] = " + ocr::write_double_scientific(0.0) + "\n (renormalized to " +
			ocr::write_double_scientific(fit(0.0)) + ")");
	ocr::BigramModel alone;
	EXPECT_EQ(
		test_support::error_of([&] { follow(alone, labels, u"ab"); }), "the BigramModel has no bigrams: its ressources were not attached");
}

}
