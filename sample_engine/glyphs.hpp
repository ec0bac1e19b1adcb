#pragma once

#include "foundation/image/basic_image.hpp"
#include "sample_engine/fonts.hpp"

#include <cstdint>
#include <memory>

namespace sample {

enum class TextFlow
{
	lines,  // written to the right
	columns // written downwards, with the glyphs that a font has for it
};

// In pixels, from the pen on; x grows to the right, y downwards. In lines the pen stands on the base line at the glyph's
// left, in columns on their middle at the glyph's top.
struct GlyphMetrics
{
	double left = 0.0;
	double top = 0.0;
	double width = 0.0; // of the ink
	double height = 0.0;
	double advance = 0.0; // to the next pen, along the text
};

struct Glyph
{
	common::BasicImage image; // grey, cut to the ink; without pixels for a blank
	std::int32_t left = 0;    // of the image, from the pen on as in the metrics
	std::int32_t top = 0;
	double advance = 0.0;
};

// Draws the characters of one font, unhinted. Each thread needs one of its own.
class GlyphRenderer
{
public:
	GlyphRenderer(const Font& font, int pixels_per_em);
	~GlyphRenderer();
	GlyphRenderer(GlyphRenderer&&) noexcept;
	GlyphRenderer& operator=(GlyphRenderer&&) noexcept;

	void set_size(int pixels_per_em);
	bool has_glyph(char16_t character) const;
	// Both throw when the font lacks the character. What the font has no glyph for in columns, but lies on its side there,
	// is turned by `render` alone: `measure` tells what stands in the font.
	GlyphMetrics measure(char16_t character, TextFlow flow = TextFlow::lines);
	Glyph render(char16_t character, TextFlow flow = TextFlow::lines);

	double get_kerning(char16_t left, char16_t right) const; // in pixels, 0 where the font has none
	bool is_bold() const;
	bool is_italic() const;

private:
	struct Face;
	std::unique_ptr<Face> face;
};

// The glyph as a bitonal image cut to its black pixels: those with at least `min_coverage` of 255 parts ink.
// Without a black pixel it has the kind none.
common::BasicImage make_bitonal(const Glyph& glyph, int min_coverage = 128);

}
