#pragma once

#include "tests/support/text_page.hpp"

#include <cstdint>
#include <string_view>
#include <vector>

namespace test_support {

enum class Ruling : std::uint8_t
{
	none,
	all,
	open_sides, // all but the outermost upright rules
	columns     // no rules between the rows, but below the first one
};

struct TableLayout
{
	int nb_rows = 0; // 0: there is no table
	int nb_columns = 0;
	int nb_lines = 1;          // of text in each cell
	std::int32_t padding = 42; // around each text, in pixels
	Ruling ruling = Ruling::all;
	unsigned nb_empty = 0;         // of 100 cells; those of the first row and the first column aren't
	bool has_broken_rules = false; // thin, with gaps in them
	bool touches_rules = false;    // its text, at the right
};

// A page with a heading above columns of paragraphs. An em is the size of its text.
struct PageLayout
{
	common::LanguageTag language = common::LanguageTag::JAPANESE;
	std::string_view font = "Noto Serif JP";
	int pixels_per_em = 42;
	sample::TextFlow flow = sample::TextFlow::lines; // vertical text stands in tiers, without heading and paragraphs
	int nb_columns = 1;                              // or tiers
	double gutter = 2.0;                             // between them, in em
	double drop = 0.0;                               // how much lower the other columns begin than the first one, in em
	bool has_rule = false;                           // in the gutter
	int nb_lines = 0;                                // of each column, without heading and paragraphs; 0: with them
	TableLayout table{};                             // above the columns, with lines around it in place of the heading
	std::int32_t width = 2480;                       // A4 at 300 dpi
	std::int32_t height = 3508;
	std::int32_t margin = 200;
};

struct LaidOutPage
{
	common::BasicImage image;        // grey
	std::vector<PlacedGlyph> glyphs; // in the order in which the page is read
};

// The sample text runs through the page. Each repetition begins elsewhere, so that a line in the wrong place shows.
LaidOutPage draw_layout(const PageLayout& layout);

}
