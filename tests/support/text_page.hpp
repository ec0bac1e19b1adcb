#pragma once

#include "foundation/image/basic_image.hpp"
#include "foundation/image/box.hpp"
#include "sample_engine/fonts.hpp"
#include "sample_engine/glyphs.hpp"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace test_support {

// How text is set. An em is the font's size.
struct TextStyle
{
	std::string_view font = "Noto Serif JP"; // of sample_engine/fonts
	std::string_view latin_font{};           // for Latin characters, blanks among them; empty: the same
	int pixels_per_em = 50;                  // 12 points at 300 dpi
	double line_pitch = 1.6;                 // from line to line, in em
	double letter_spacing = 1.0;             // factor of each character's advance
	sample::TextFlow flow = sample::TextFlow::lines;
};

// Draws the characters of a style.
class StyleRenderer
{
public:
	explicit StyleRenderer(const TextStyle& its_style);

	bool has_glyph(char16_t character) const;
	// The advance leads to the next character of the line, 0 at its end.
	sample::Glyph render(char16_t character, char16_t next);

private:
	bool is_latin(char16_t character) const; // drawn in the font for them

	TextStyle style;
	sample::GlyphRenderer renderer;
	std::optional<sample::GlyphRenderer> latin_renderer;
};

// The character behind the one at `i`, 0 at the end.
char16_t get_next(std::u16string_view text, std::size_t i);

struct PlacedGlyph
{
	char16_t character = 0;
	std::int32_t line = 0; // of the page, in the order of writing
	common::PixelBox ink;  // of the black pixels that it has in the bitonal page
};

// A white page at 300 dpi that text is written on; it remembers where each character went. Blanks leave no glyph.
class TextPage
{
public:
	explicit TextPage(std::int32_t width = 2480, std::int32_t height = 3508); // A4

	// Writes from a corner on: the upper left one for lines, the upper right one for columns. Answers where the next line
	// begins. What falls off the page is a mistake and throws.
	common::BasicPoint<std::int32_t> write(
		const std::vector<std::u16string>& lines, common::BasicPoint<std::int32_t> corner, const TextStyle& style = {});
	// Repeats the text until the page is full, within a margin.
	void fill(std::u16string_view text, const TextStyle& style = {}, std::int32_t margin = 200);
	void add_specks(int count, unsigned seed = 1); // black, up to three pixels wide and high

	const common::BasicImage& get_image() const { return image; } // grey
	common::BasicImage make_bitonal() const;                      // black from half ink on
	const std::vector<PlacedGlyph>& get_glyphs() const { return glyphs; }
	std::int32_t get_nb_lines() const { return nb_lines; }

private:
	void write_line(std::u16string_view line, common::BasicPoint<double> pen, sample::TextFlow flow, StyleRenderer& renderer);
	void place(char16_t character, const sample::Glyph& glyph, common::BasicPoint<std::int32_t> pen);

	common::BasicImage image;
	std::vector<PlacedGlyph> glyphs;
	std::int32_t nb_lines = 0;
};

// Plain prose in the language, without line breaks: about 200 characters, punctuation, digits and a little Latin among them.
std::u16string_view sample_text(common::LanguageTag language);

// The grey page as a scanner gives it: turned clockwise, blurred by so many pixels, with noise of so many grey levels.
common::BasicImage scan(const common::BasicImage& page, double degrees, double blur = 0.0, double noise = 0.0);

// Grey levels.
struct Tones
{
	double ink = 0;
	double paper = 255;
	double shadow = 0; // how much darker the paper is at the right edge
};

// Each grey level of the page keeps its place between ink and paper.
common::BasicImage relight(const common::BasicImage& page, const Tones& tones);

}
