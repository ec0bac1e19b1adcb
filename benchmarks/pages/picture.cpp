/*
 * Draws a page with a box around each character that was read and the character itself beside it,
 * coloured by whether it was right. draw_picture works on a copy of the image and finds wrong
 * characters through the boxes that find_errors copied into its errors. Boxes of lost characters
 * are drawn last, over the others.
 */
#include "benchmarks/pages/picture.hpp"

#include "foundation/image/image_conversion.hpp"
#include "foundation/image/image_drawing.hpp"
#include "foundation/image/image_files.hpp"
#include "foundation/util/rounding.hpp"

#include <algorithm>

namespace pages {

namespace {

using common::BasicImage;

constexpr std::uint32_t right_colour = 0x60B060;
constexpr std::uint32_t wrong_colour = 0xE00000;
constexpr std::uint32_t lost_colour = 0x0000FF;
constexpr int pixels_per_em = 20; // fits between two lines

void draw_character(
	BasicImage& picture, char16_t character, common::BasicPoint<double> pen, std::uint32_t colour, sample::GlyphRenderer& renderer)
{
	if (character == u' ' || !renderer.has_glyph(character))
		return;
	constexpr int half_ink = 127;
	const sample::Glyph glyph = renderer.render(character);
	for (std::int32_t y = 0; y < glyph.image.get_height(); ++y) {
		for (std::int32_t x = 0; x < glyph.image.get_width(); ++x) {
			const std::int32_t column = common::round_half_away_from_zero(pen.x) + glyph.left + x;
			const std::int32_t row = common::round_half_away_from_zero(pen.y) + glyph.top + y;
			const bool is_inside = column >= 0 && row >= 0 && column < picture.get_width() && row < picture.get_height();
			// Only dark pixels of the glyph are set, so the page stays visible around them. Parts
			// beyond the edge of the picture are left out, as for a character above the first
			// line.
			if (is_inside && glyph.image.get_row(y)[x] <= half_ink)
				picture.set_pixel(column, row, colour);
		}
	}
}

}

void draw_picture(const std::filesystem::path& path, const BookPage& page, const PageStyle& style, const ReadPage& read,
	const std::vector<ReadingError>& errors)
{
	BasicImage picture = page.image;
	// The colours need RGB, whatever type the page has.
	common::convert_to_rgb(picture);
	sample::GlyphRenderer renderer(sample::find_fonts(style.language.tag, sample::FontUse::training).front(), pixels_per_em);
	for (const ReadCharacter& character : read.text) {
		// Boxes are compared exactly, as they are copies. Characters that share a box share its
		// colour: a wrong space also marks the character after it.
		const bool is_wrong =
			std::any_of(errors.begin(), errors.end(), [&](const ReadingError& error) { return error.box == character.box; });
		const std::uint32_t colour = is_wrong ? wrong_colour : right_colour;
		common::draw_box(picture, character.box, colour);
		// Beside the box, where the page is blank between lines: 3 pixels above it for lines, 2 to
		// the right of it for columns.
		const common::BasicPoint<double> pen = style.flow == sample::TextFlow::lines
			? common::BasicPoint<double>{character.box.left, character.box.top - 3}
			: common::BasicPoint<double>{character.box.right + 2, character.box.bottom};
		draw_character(picture, character.character, pen, colour, renderer);
	}
	// Lost spaces are left out; they have their own kind.
	for (const ReadingError& error : errors)
		if (error.kind == ErrorKind::lost)
			common::draw_box(picture, error.box, lost_colour);
	common::save_image_file(picture, path);
}

}
