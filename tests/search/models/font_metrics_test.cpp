#include "search/models/font_metrics.hpp"

#include "tests/search/models/small_font.hpp"

#include <gtest/gtest.h>

#include <limits>

namespace {

using common::Box;
using common::TextDirection;

constexpr double no_fit = std::numeric_limits<float>::max();

TEST(FontDescription, LaysOutTexts)
{
	const ocr::FontDescription font = make_small_font();
	const struct
	{
		std::u16string_view text;
		TextDirection direction;
		bool rotated;
		std::optional<ocr::StringLayout> layout;
	} cases[] = {
		{u"日", TextDirection::horizontal, false, {{{900, 50, 100, -750}, 1000}}},
		{u"日1", TextDirection::horizontal, false, {{{1400, 50, 100, -750}, 1500}}},
		{u"日日", TextDirection::vertical, false, {{{400, 1900, -400, 100}, 2000}}},
		{u"1", TextDirection::vertical, true, {{{500 + 500 - 700 - 200, 0, 500 + 500 - 700 - 900, -300}, 1000}}},
		{u"ー", TextDirection::vertical, true, {{{50, 900, -50, 100}, 1000}}}, // it lies there already
		{u"日?", TextDirection::horizontal, false, std::nullopt},
		{u" ", TextDirection::vertical, false, std::nullopt},
		{u"", TextDirection::horizontal, false, std::nullopt},
	};
	for (const auto& expected : cases) {
		const std::optional<ocr::StringLayout> layout = font.get_string_box(expected.text, expected.direction, expected.rotated);
		ASSERT_EQ(layout.has_value(), expected.layout.has_value()) << &expected - cases;
		if (layout) {
			EXPECT_EQ(layout->box, expected.layout->box) << &expected - cases;
			EXPECT_EQ(layout->advance, expected.layout->advance);
		}
	}
}

TEST(AllFontMetrics, AveragesOverTheFontsThatHaveACharacter)
{
	ocr::AllFontMetrics metrics = {{make_small_font(), make_small_font(), make_small_font()}};
	metrics.font_descriptions[1].features =
		sample::make_hash_table(std::vector<std::pair<char16_t, ocr::GlyphMetrics>>{{u'日', {.vertical_box = {500, 1000, -300, 300}}}});
	metrics.font_descriptions[2].features = {};
	EXPECT_EQ(metrics.get_average_glyph_box(u'日', false), (Box{450, 950, -350, 200}));
	EXPECT_EQ(metrics.get_average_glyph_box(u'?', false), Box());
}

// Neighbours as the font sets them, on a page where an em has a hundred pixels; then something is changed.
class FontFit : public testing::Test
{
protected:
	static ocr::PlacedText place(std::u16string_view text, double pen)
	{
		const Box box = make_small_font().get_string_box(text, TextDirection::horizontal, false)->box;
		return {text, false, {pen + box.right / 10, 500 + box.bottom / 10, pen + box.left / 10, 500 + box.top / 10}};
	}
	double weigh(const ocr::PlacedText& first, const ocr::PlacedText& second) const
	{
		return metrics.best_font_fit_cost(first, second, TextDirection::horizontal, nullptr);
	}
	static void move(ocr::PlacedText& text, double x, double y) { text.box = moved(text.box, x, y); }

	ocr::AllFontMetrics metrics = {{make_small_font()}};
	ocr::PlacedText previous = place(u"日", 0);
	ocr::PlacedText next = place(u"日", 100);
};

TEST_F(FontFit, CostsNothingAsTheFontHasIt)
{
	EXPECT_NEAR(weigh(previous, next), 0.0, 1e-20);
	EXPECT_NEAR(weigh(previous, place(u"1", 100)), 0.0, 1e-20);
	EXPECT_NEAR(metrics.blended_font_fit_cost(previous, next, TextDirection::horizontal, nullptr), 0.0, 1e-20);
	move(next, 70, 0); // justified text
	EXPECT_NEAR(weigh(previous, next), 0.0, 1e-20);
}

TEST_F(FontFit, CostsMoreTheWorseItIs)
{
	// A gap too small by 100 units, of a space's 500
	move(next, -10, 0);
	EXPECT_NEAR(weigh(previous, next), 10 * 0.1 * 0.2 * 0.2, 1e-9);
	move(next, 10, 0);
	// Too low by 84 units, of which 28 don't count; the digit has 840 with a margin
	move(next, 0, 8.4);
	EXPECT_NEAR(weigh(previous, next), 10 * (56.0 / 840) * (56.0 / 840), 1e-9);
	next.is_rotated = true; // then size alone counts
	EXPECT_NEAR(weigh(previous, next), 0.0, 1e-20);
}

TEST_F(FontFit, SizesAreComparedWithTheFont)
{
	next.box.bottom = next.box.top + 20; // a quarter of the height
	previous.is_rotated = true;
	const double height_factor = 100.0 / (100.0 + 160.0);
	const double size = height_factor * 0.5;
	EXPECT_NEAR(weigh(previous, next), 10 * 2 * 0.4 * size * size, 1e-9);
	previous.text = next.text = u"H"; // of the same size in the font, but Latin
	EXPECT_NEAR(weigh(previous, next), 20 * 2 * 0.4 * size * size, 1e-9);
}

TEST_F(FontFit, CornerBracketsMayComeCloser)
{
	previous.text = u"」"; // as large as the other in this font
	move(next, -10, 0);    // half the gap
	EXPECT_NEAR(weigh(previous, next), 0.0, 1e-20);
	move(next, -5, 0);
	EXPECT_NEAR(weigh(previous, next), 10 * 0.1 * 0.1 * 0.1, 1e-9);
}

TEST_F(FontFit, NothingFitsABrokenBox)
{
	std::swap(next.box.left, next.box.right);
	EXPECT_EQ(weigh(previous, next), no_fit);
	next.box = previous.box = {};
	EXPECT_EQ(weigh(previous, next), no_fit);
	metrics.font_descriptions.resize(3, make_small_font());
	EXPECT_EQ(metrics.blended_font_fit_cost(previous, next, TextDirection::vertical, nullptr), no_fit);
	EXPECT_EQ(ocr::AllFontMetrics().blended_font_fit_cost(previous, next, TextDirection::vertical, nullptr), no_fit);
	next = place(u"日", 100);
	next.text = u"?";
	EXPECT_EQ(weigh(previous, next), no_fit);
}

}
