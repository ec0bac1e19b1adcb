#include "tests/support/page_layout.hpp"

#include "foundation/util/rounding.hpp"
#include "foundation/util/text_error.hpp"

#include <algorithm>
#include <random>

namespace test_support {

namespace {

using common::round_half_away_from_zero;
using sample::TextFlow;

constexpr std::int32_t thickness_of_rules = 3;

class Typesetter
{
public:
	explicit Typesetter(const PageLayout& page_layout);

	LaidOutPage set();

private:
	char16_t get_next_character() const;
	std::u16string take_characters(std::size_t count); // without blanks
	std::u16string take_line(double room);             // in pixels

	double set_heading();
	void set_columns(double top);
	double set_paragraphs(double left, double top, double width, int column);
	void set_tiers();
	void set_table_page();
	std::int32_t set_table(std::int32_t top);
	std::int32_t measure(const std::u16string& line);
	void rule_table(const common::PixelBox& box);
	void add_rule(common::PixelBox rule);
	double set_lines(double left, double top, double width, int nb_lines);
	void set_line(double left, double top, double room);

	double get_pitch() const { return style.line_pitch * layout.pixels_per_em; }
	double get_width() const { return layout.width - 2.0 * layout.margin; }

	PageLayout layout;
	TextStyle style;
	sample::GlyphRenderer renderer;
	std::u16string_view text;
	std::size_t nb_taken = 0;
	TextPage page;
	std::vector<common::PixelBox> rules;
};

Typesetter::Typesetter(const PageLayout& page_layout) :
	layout(page_layout), style{.font = layout.font,
							 .pixels_per_em = layout.pixels_per_em,
							 .line_pitch = layout.flow == TextFlow::lines ? 1.6 : 1.7,
							 .flow = layout.flow},
	renderer(sample::find_font(layout.font), layout.pixels_per_em), text(sample_text(layout.language)), page(layout.width, layout.height)
{}

LaidOutPage Typesetter::set()
{
	if (layout.flow == TextFlow::columns)
		set_tiers();
	else if (layout.table.nb_rows > 0)
		set_table_page();
	else
		set_columns(layout.nb_lines == 0 ? set_heading() : layout.margin);

	LaidOutPage laid_out = {page.get_image(), page.get_glyphs()};
	for (const common::PixelBox& rule : rules) {
		if (!common::is_inside(rule, common::PixelBox{layout.width, layout.height, 0, 0}))
			throw common::TextError("the rules do not fit on the page");
		for (std::int32_t y = rule.top; y < rule.bottom; ++y)
			std::fill(laid_out.image.get_row(y) + rule.left, laid_out.image.get_row(y) + rule.right, std::uint8_t{0});
	}
	return laid_out;
}

char16_t Typesetter::get_next_character() const
{
	constexpr std::size_t shift = 37;
	return text[(nb_taken + nb_taken / text.size() * shift) % text.size()];
}

std::u16string Typesetter::take_characters(std::size_t count)
{
	constexpr std::u16string_view never_first = u"、。，,.：？」”";
	std::u16string taken;
	for (; taken.size() < count; ++nb_taken) {
		const char16_t character = get_next_character();
		if (character != u' ' && !(taken.empty() && never_first.find(character) != std::u16string_view::npos))
			taken += character;
	}
	return taken;
}

std::u16string Typesetter::take_line(double room)
{
	std::u16string line;
	for (;; ++nb_taken) {
		const char16_t character = get_next_character();
		if (line.empty() && character == u' ')
			continue;
		room -= renderer.render(character, style.flow).advance;
		if (room < 0)
			return line;
		line += character;
	}
}

void Typesetter::set_line(double left, double top, double room)
{
	page.write({take_line(room)}, {round_half_away_from_zero(left), round_half_away_from_zero(top)}, style);
}

double Typesetter::set_heading()
{
	constexpr std::size_t length = 12;
	TextStyle heading = style;
	heading.pixels_per_em *= 2;
	return page.write({take_characters(length)}, {layout.margin, layout.margin}, heading).y;
}

// Answers where they end.
double Typesetter::set_lines(double left, double top, double width, int nb_lines)
{
	for (int line = 0; line < nb_lines; ++line)
		set_line(left, top + line * get_pitch(), width);
	return top + nb_lines * get_pitch();
}

double Typesetter::set_paragraphs(double left, double top, double width, int column)
{
	constexpr int nb_paragraphs = 3;
	const double em = layout.pixels_per_em;
	for (int paragraph = 0; paragraph < nb_paragraphs; ++paragraph) {
		const int nb_lines = 8 + (column + 2 * paragraph) % 3;
		set_line(left + em, top, width - em);
		top = set_lines(left, top + get_pitch(), width, nb_lines - 2);
		set_line(left, top, 0.4 * width);
		top += get_pitch() + em;
	}
	return top;
}

void Typesetter::set_columns(double top)
{
	const double gutter = layout.gutter * layout.pixels_per_em;
	const double width = (get_width() - (layout.nb_columns - 1) * gutter) / layout.nb_columns;
	double bottom = top;
	for (int column = 0; column < layout.nb_columns; ++column) {
		const double left = layout.margin + column * (width + gutter);
		const double column_top = top + (column == 0 ? 0.0 : layout.drop * layout.pixels_per_em);
		const double end =
			layout.nb_lines > 0 ? set_lines(left, column_top, width, layout.nb_lines) : set_paragraphs(left, column_top, width, column);
		bottom = std::max(bottom, end);
	}
	for (int column = 1; layout.has_rule && column < layout.nb_columns; ++column) {
		const std::int32_t middle = round_half_away_from_zero(layout.margin + column * (width + gutter) - gutter / 2.0);
		rules.push_back({middle + 2, round_half_away_from_zero(bottom), middle - 1, round_half_away_from_zero(top)});
	}
}

void Typesetter::set_tiers()
{
	const double gutter = layout.gutter * layout.pixels_per_em;
	const double height = (layout.height - 2.0 * layout.margin - (layout.nb_columns - 1) * gutter) / layout.nb_columns;
	const auto nb_lines = static_cast<int>((get_width() / layout.pixels_per_em - 1.0) / style.line_pitch) + 1;
	for (int tier = 0; tier < layout.nb_columns; ++tier) {
		for (int line = 0; line < nb_lines; ++line)
			set_line(layout.width - layout.margin - line * get_pitch(), layout.margin + tier * (height + gutter), height);
	}
}

void Typesetter::set_table_page()
{
	const double em = layout.pixels_per_em;
	const double top = set_lines(layout.margin, layout.margin, get_width(), 3);
	const double bottom = set_table(round_half_away_from_zero(top + em));
	if (layout.nb_columns > 1)
		set_columns(bottom + em);
	else
		set_lines(layout.margin, bottom + em, get_width(), 4);
}

std::int32_t Typesetter::set_table(std::int32_t top)
{
	constexpr int longest_text = 7;      // of a cell
	constexpr std::int32_t overhang = 4; // of text that touches its rule, so that its ink does
	const TableLayout& table = layout.table;
	const double text_height = layout.pixels_per_em + (table.nb_lines - 1) * get_pitch();
	const std::int32_t cell_width = longest_text * layout.pixels_per_em + 2 * table.padding + thickness_of_rules;
	const std::int32_t cell_height = round_half_away_from_zero(text_height) + 2 * table.padding + thickness_of_rules;
	std::mt19937 random;
	for (int row = 0; row < table.nb_rows; ++row) {
		for (int column = 0; column < table.nb_columns; ++column) {
			if (row > 0 && column > 0 && random() % 100 < table.nb_empty)
				continue;
			std::vector<std::u16string> lines(static_cast<std::size_t>(table.nb_lines));
			for (std::size_t line = 0; line < lines.size(); ++line)
				lines[line] = take_characters(4 + (static_cast<std::size_t>(row + 3 * column) + 2 * line) % 4);
			const std::int32_t inset = thickness_of_rules + table.padding;
			const std::int32_t left = table.touches_rules ? cell_width - measure(lines.front()) + overhang : inset;
			page.write(lines, {layout.margin + column * cell_width + left, top + row * cell_height + inset}, style);
		}
	}
	rule_table({layout.margin + table.nb_columns * cell_width, top + table.nb_rows * cell_height, layout.margin, top});
	return top + table.nb_rows * cell_height + thickness_of_rules;
}

std::int32_t Typesetter::measure(const std::u16string& line)
{
	double width = 0.0;
	for (const char16_t character : line)
		width += renderer.render(character, style.flow).advance;
	return round_half_away_from_zero(width);
}

// `box` ends where the last rules begin.
void Typesetter::rule_table(const common::PixelBox& box)
{
	const TableLayout& table = layout.table;
	for (int row = 0; table.ruling != Ruling::none && row <= table.nb_rows; ++row) {
		const std::int32_t y = box.top + row * (box.height() / table.nb_rows);
		if (table.ruling != Ruling::columns || row <= 1 || row == table.nb_rows)
			add_rule({box.right + thickness_of_rules, y + thickness_of_rules, box.left, y});
	}
	for (int column = 0; table.ruling != Ruling::none && column <= table.nb_columns; ++column) {
		const std::int32_t x = box.left + column * (box.width() / table.nb_columns);
		if (table.ruling != Ruling::open_sides || (column > 0 && column < table.nb_columns))
			add_rule({x + thickness_of_rules, box.bottom + thickness_of_rules, x, box.top});
	}
}

void Typesetter::add_rule(common::PixelBox rule)
{
	if (!layout.table.has_broken_rules) {
		rules.push_back(rule);
		return;
	}
	const bool is_level = rule.width() > rule.height();
	std::int32_t common::PixelBox::*const begin = is_level ? &common::PixelBox::left : &common::PixelBox::top;
	std::int32_t common::PixelBox::*const end = is_level ? &common::PixelBox::right : &common::PixelBox::bottom;
	(is_level ? rule.bottom : rule.right) -= 1; // thinner than others
	std::mt19937 random(static_cast<unsigned>(rule.left + rule.top));
	std::uniform_int_distribution<std::int32_t> any_piece(layout.pixels_per_em / 3, 3 * layout.pixels_per_em);
	std::uniform_int_distribution<std::int32_t> any_gap(2, layout.pixels_per_em);
	const std::int32_t end_of_rule = rule.*end;
	for (std::int32_t place = rule.*begin; place < end_of_rule; place = rule.*end + any_gap(random)) {
		rule.*begin = place;
		rule.*end = std::min(place + any_piece(random), end_of_rule);
		rules.push_back(rule);
	}
}

}

LaidOutPage draw_layout(const PageLayout& layout)
{
	return Typesetter(layout).set();
}

}
