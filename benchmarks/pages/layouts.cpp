/*
 * Builds the fixed set of page layouts for a language and prints one of them as a picture with its
 * true text. list_layouts fills in shapes first and then gives each the language and its font, so
 * a layout taken from it is ready for print. print_scan starts from print and then spoils the
 * page, which keeps the characters and their lines the same for clean and scanned pages.
 */
#include "benchmarks/pages/layouts.hpp"

#include "foundation/util/text_error.hpp"

namespace pages {

namespace {

using test_support::Ruling;

std::string_view get_font(common::LanguageTag language)
{
	switch (language) {
	case common::LanguageTag::JAPANESE:
		return "Noto Serif JP";
	case common::LanguageTag::SCHINESE:
		return "Noto Serif SC";
	case common::LanguageTag::TCHINESE:
		return "Noto Serif TC";
	case common::LanguageTag::KOREAN:
		return "Noto Serif KR";
	default:
		// Reached from list_layouts, so a new language needs a font above before it can have any
		// layouts.
		throw common::TextError("there is no font for this language");
	}
}

}

std::vector<Layout> list_layouts(common::LanguageTag language)
{
	// Fields that are not named keep the defaults of PageLayout. The names are views of string
	// literals and need no owner.
	std::vector<Layout> layouts = {
		{"one-column", {}},
		{"two-columns", {.nb_columns = 2}},
		{"second-column-lower", {.nb_columns = 2, .drop = 0.5}},
		{"near-columns", {.nb_columns = 2, .gutter = 1.3}},
		{"rule-between-columns", {.nb_columns = 2, .has_rule = true}},
		{"three-columns", {.pixels_per_em = 38, .nb_columns = 3}},
		{"three-even-columns", {.pixels_per_em = 38, .nb_columns = 3, .nb_lines = 30}},
		{"four-even-columns", {.pixels_per_em = 34, .nb_columns = 4, .nb_lines = 40}},
		{"table", {.table = {.nb_rows = 5, .nb_columns = 4}}},
		{"narrow-table", {.table = {.nb_rows = 8, .nb_columns = 5, .padding = 14}}},
		{"table-of-two-lines", {.table = {.nb_rows = 4, .nb_columns = 4, .nb_lines = 2, .padding = 30}}},
		{"table-without-rules", {.table = {.nb_rows = 5, .nb_columns = 4, .padding = 60, .ruling = Ruling::none}}},
		{"table-with-empty-cells", {.table = {.nb_rows = 8, .nb_columns = 5, .padding = 14, .nb_empty = 20}}},
		{"table-with-open-sides", {.table = {.nb_rows = 8, .nb_columns = 5, .padding = 14, .ruling = Ruling::open_sides}}},
		{"table-of-ruled-columns", {.table = {.nb_rows = 10, .nb_columns = 5, .padding = 14, .ruling = Ruling::columns, .nb_empty = 15}}},
		{"table-of-broken-rules", {.table = {.nb_rows = 8, .nb_columns = 5, .padding = 14, .has_broken_rules = true}}},
		{"table-that-touches-its-rules", {.table = {.nb_rows = 8, .nb_columns = 5, .padding = 14, .touches_rules = true}}},
		{"table-of-a-book",
			{.table = {.nb_rows = 10,
				 .nb_columns = 5,
				 .padding = 14,
				 .ruling = Ruling::open_sides,
				 .nb_empty = 10,
				 .has_broken_rules = true,
				 .touches_rules = true}}},
		{"table-above-columns", {.nb_columns = 2, .nb_lines = 15, .table = {.nb_rows = 5, .nb_columns = 4}}},
	};
	// Korean gets no vertical layouts, just as list_styles in main.cpp leaves out its columns of
	// text.
	if (language != common::LanguageTag::KOREAN) {
		layouts.push_back({"vertical", {.flow = sample::TextFlow::columns}});
		layouts.push_back({"two-tiers", {.flow = sample::TextFlow::columns, .nb_columns = 2}});
		layouts.push_back({"three-tiers", {.flow = sample::TextFlow::columns, .nb_columns = 3}});
	}
	// Runs after the vertical layouts are added, so that they get a language and font too.
	for (Layout& layout : layouts) {
		layout.page.language = language;
		layout.page.font = get_font(language);
	}
	return layouts;
}

BookPage print(const Layout& layout)
{
	const test_support::LaidOutPage laid_out = test_support::draw_layout(layout.page);
	BookPage page{laid_out.image, {}};
	page.text.reserve(laid_out.glyphs.size());
	// The order of the glyphs becomes the order of the true text, against which find_errors aligns
	// what was read.
	for (const test_support::PlacedGlyph& glyph : laid_out.glyphs)
		page.text.push_back({glyph.character, glyph.line, to_double(glyph.ink)});
	return page;
}

BookPage print_scan(const Layout& layout, double degrees)
{
	constexpr double blur = 0.9;
	constexpr double noise = 8.0;
	BookPage page = print(layout);
	// The whole page is handed over here, not the image alone, since the true text carries boxes
	// of ink that belong to places in the image.
	turn_and_blur(page, degrees, blur);
	// Noise comes last, or the blur would smooth it away. The two zeros leave turning and blurring
	// to the call above.
	page.image = test_support::scan(page.image, 0.0, 0.0, noise);
	return page;
}

}
