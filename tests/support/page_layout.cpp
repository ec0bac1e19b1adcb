#include "tests/support/page_layout.hpp"

#include "foundation/util/rounding.hpp"

#include <algorithm>

namespace test_support {

namespace {

using common::round_half_away_from_zero;
using sample::TextFlow;
using Corner = common::BasicPoint<std::int32_t>;

class Typesetter
{
public:
	explicit Typesetter(const PageLayout& page_layout);

	LaidOutPage set();

private:
	char16_t get_next_character() const;
	std::u16string take_characters(std::size_t count); // without blanks
	std::u16string take_line(double room); // in pixels

	void set_columns();
	void set_heading();
	void set_column(std::int32_t left, std::int32_t top, int column);
	void set_tiers();
	void set_table_page();
	void set_cells(std::int32_t top, double cell_width, double cell_height);
	void set_line(double left, double top, double room);
	void draw_rule(const common::PixelBox& box) { rules.push_back(box); }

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
		set_columns();

	LaidOutPage laid_out = {page.get_image(), page.get_glyphs()};
	for (const common::PixelBox& rule : rules) {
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

void Typesetter::set_columns()
{
	const double em = layout.pixels_per_em;
	const double gutter = layout.gutter * em;
	const double column_width = (get_width() - (layout.nb_columns - 1) * gutter) / layout.nb_columns;
	double top = layout.margin;
	if (layout.nb_lines == 0) {
		constexpr std::size_t heading_length = 12;
		TextStyle heading = style;
		heading.pixels_per_em *= 2;
		top = page.write({take_characters(heading_length)}, {layout.margin, layout.margin}, heading).y;
	}
	double bottom = top;
	for (int column = 0; column < layout.nb_columns; ++column) {
		const double left = layout.margin + column * (column_width + gutter);
		double y = top + (column == 0 ? 0.0 : layout.drop * em);
		if (layout.nb_lines > 0) {
			for (int line = 0; line < layout.nb_lines; ++line, y += get_pitch())
				set_line(left, y, column_width);
			continue;
		}
		constexpr int nb_paragraphs = 3;
		for (int paragraph = 0; paragraph < nb_paragraphs; ++paragraph, y += em) {
			const int nb_lines = 8 + (column + 2 * paragraph) % 3;
			for (int line = 0; line < nb_lines; ++line, y += get_pitch()) {
				const double indent = line == 0 ? em : 0.0;
				set_line(left + indent, y, line + 1 == nb_lines ? 0.4 * column_width : column_width - indent);
			}
		}
		bottom = std::max(bottom, y - em);
	}
	for (int column = 1; layout.has_rule && column < layout.nb_columns; ++column) {
		const std::int32_t middle = round_half_away_from_zero(layout.margin + column * (column_width + gutter) - gutter / 2.0);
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
	constexpr int nb_lines_above = 3;
	constexpr int nb_lines_below = 4;
	constexpr int longest_text = 7; // of a cell
	constexpr std::int32_t thickness = 3;
	const TableLayout& table = layout.table;
	const double em = layout.pixels_per_em;
	double y = layout.margin;
	for (int line = 0; line < nb_lines_above; ++line, y += get_pitch())
		set_line(layout.margin, y, get_width());

	y += em;
	const std::int32_t top = round_half_away_from_zero(y);
	const std::int32_t cell_width = round_half_away_from_zero(longest_text * em) + 2 * table.padding + thickness;
	const std::int32_t cell_height = round_half_away_from_zero(em + (table.nb_lines - 1) * get_pitch()) + 2 * table.padding + thickness;
	for (int row = 0; row < table.nb_rows; ++row) {
		for (int column = 0; column < table.nb_columns; ++column) {
			const Corner corner = {
				layout.margin + column * cell_width + thickness + table.padding, top + row * cell_height + thickness + table.padding};
			std::vector<std::u16string> lines;
			for (int line = 0; line < table.nb_lines; ++line)
				lines.push_back(take_characters(4 + static_cast<std::size_t>(row + 3 * column + 2 * line) % 4));
			page.write(lines, corner, style);
		}
	}
	const std::int32_t right = layout.margin + table.nb_columns * cell_width + thickness;
	const std::int32_t bottom = top + table.nb_rows * cell_height + thickness;
	for (int row = 0; table.has_rules && row <= table.nb_rows; ++row)
		rules.push_back({right, top + row * cell_height + thickness, layout.margin, top + row * cell_height});
	for (int column = 0; table.has_rules && column <= table.nb_columns; ++column)
		rules.push_back({layout.margin + column * cell_width + thickness, bottom, layout.margin + column * cell_width, top});

	y = bottom + em;
	for (int line = 0; line < nb_lines_below; ++line, y += get_pitch())
		set_line(layout.margin, y, get_width());
}

}

LaidOutPage draw_layout(const PageLayout& layout)
{
	return Typesetter(layout).set();
}

}
