#include "sample_engine/glyphs.hpp"

#include "foundation/image/boxed_image.hpp"
#include "foundation/image/image_conversion.hpp"
#include "foundation/image/image_measurements.hpp"
#include "foundation/util/rounding.hpp"
#include "foundation/util/text_error.hpp"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_TRUETYPE_TABLES_H
#include FT_TRUETYPE_TAGS_H

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace sample {

namespace {

constexpr double units_per_pixel = 64.0;
constexpr double top_of_em = 0.88; // above the base line

void check(FT_Error error, const std::string& what)
{
	if (error != 0)
		throw common::TextError("error " + std::to_string(error) + " of FreeType, could not " + what);
}

// The glyphs that a font has for columns of text, by those for lines: the feature "vert" of its substitution table.
class VerticalGlyphs
{
public:
	explicit VerticalGlyphs(FT_Face face)
	{
		FT_ULong size = 0;
		if (FT_Load_Sfnt_Table(face, TTAG_GSUB, 0, nullptr, &size) != 0)
			return;
		table.resize(size);
		check(FT_Load_Sfnt_Table(face, TTAG_GSUB, 0, table.data(), &size), "read the substitution table");
		read_features();
		table = {};
	}

	std::optional<FT_UInt> find(FT_UInt glyph) const
	{
		const auto found = substitutes.find(glyph);
		return found == substitutes.end() ? std::nullopt : std::optional(found->second);
	}

private:
	FT_UInt read_16(std::size_t place) const { return static_cast<FT_UInt>(table.at(place) << 8 | table.at(place + 1)); }
	FT_UInt read_32(std::size_t place) const { return read_16(place) << 16 | read_16(place + 2); }

	// Scripts and languages may have such a feature each; they differ in how many glyphs they name only.
	void read_features()
	{
		const std::size_t features = read_16(6);
		for (std::size_t i = 0; i < read_16(features); ++i) {
			const std::size_t record = features + 2 + 6 * i;
			if (read_32(record) != FT_MAKE_TAG('v', 'e', 'r', 't'))
				continue;
			const std::size_t feature = features + read_16(record + 4);
			for (std::size_t j = 0; j < read_16(feature + 2); ++j)
				read_lookup(read_16(feature + 4 + 2 * j));
		}
	}

	void read_lookup(std::size_t index)
	{
		constexpr FT_UInt single = 1;
		constexpr FT_UInt extension = 7;
		const std::size_t lookups = read_16(8);
		const std::size_t lookup = lookups + read_16(lookups + 2 + 2 * index);
		const FT_UInt type = read_16(lookup);
		for (std::size_t i = 0; i < read_16(lookup + 4); ++i) {
			const std::size_t subtable = lookup + read_16(lookup + 6 + 2 * i);
			if (type == single)
				read_single_substitutions(subtable);
			else if (type == extension && read_16(subtable + 2) == single)
				read_single_substitutions(subtable + read_32(subtable + 4));
		}
	}

	void read_single_substitutions(std::size_t subtable)
	{
		const bool has_list = read_16(subtable) == 2; // else all glyphs are moved by one difference
		const std::vector<FT_UInt> covered = read_coverage(subtable + read_16(subtable + 2));
		for (std::size_t i = 0; i < covered.size(); ++i) {
			const FT_UInt substitute = has_list ? read_16(subtable + 6 + 2 * i) : (covered[i] + read_16(subtable + 4)) & 0xFFFF;
			substitutes.emplace(covered[i], substitute);
		}
	}

	std::vector<FT_UInt> read_coverage(std::size_t coverage) const
	{
		const bool has_ranges = read_16(coverage) == 2;
		std::vector<FT_UInt> glyphs;
		for (std::size_t i = 0; i < read_16(coverage + 2); ++i) {
			const std::size_t record = coverage + 4 + (has_ranges ? 6 : 2) * i;
			const FT_UInt last = read_16(has_ranges ? record + 2 : record);
			for (FT_UInt glyph = read_16(record); glyph <= last; ++glyph)
				glyphs.push_back(glyph);
		}
		return glyphs;
	}

	std::vector<FT_Byte> table;
	std::unordered_map<FT_UInt, FT_UInt> substitutes;
};

common::BasicImage copy_bitmap(const FT_Bitmap& bitmap)
{
	common::BasicImage image(static_cast<std::int32_t>(bitmap.rows), static_cast<std::int32_t>(bitmap.width), common::ImageKind::grey);
	for (std::int32_t y = 0; y < image.get_height(); ++y) {
		const unsigned char* coverage = bitmap.buffer + std::ptrdiff_t{y} * bitmap.pitch;
		std::uint8_t* row = image.get_row(y);
		for (std::int32_t x = 0; x < image.get_width(); ++x)
			row[x] = static_cast<std::uint8_t>(255 - coverage[x]);
	}
	return image;
}

// Columns put the middle of each em on their own. The tables that fonts have for columns are not asked: some hold another
// font's, so that characters would lie on each other.
GlyphMetrics to_pixels(const FT_Glyph_Metrics& metrics, TextFlow flow, int pixels_per_em)
{
	const bool in_line = flow == TextFlow::lines;
	const double left = static_cast<double>(metrics.horiBearingX) / units_per_pixel;
	const double top = static_cast<double>(-metrics.horiBearingY) / units_per_pixel;
	const double width_of_cell = static_cast<double>(metrics.horiAdvance) / units_per_pixel;
	return {
		.left = in_line ? left : left - width_of_cell / 2,
		.top = in_line ? top : top + top_of_em * pixels_per_em,
		.width = static_cast<double>(metrics.width) / units_per_pixel,
		.height = static_cast<double>(metrics.height) / units_per_pixel,
		.advance = in_line ? width_of_cell : static_cast<double>(metrics.vertAdvance) / units_per_pixel,
	};
}

bool is_full_stop_or_comma(char16_t character)
{
	return character == u'、' || character == u'。' || character == u'，' || character == u'．';
}

// In a column, unless the font has another glyph for it.
bool lies_on_its_side(char16_t character)
{
	constexpr std::u16string_view others = u"ー〜–—…‥（）［］｛｝「」『』【】〈〉《》〔〕：；＝－";
	return (character > u' ' && character <= u'~') || others.find(character) != std::u16string_view::npos;
}

// From a line into a column, with the middle of the em on the middle of the column.
Glyph turn_clockwise(const Glyph& glyph, int pixels_per_em)
{
	constexpr double middle_of_em = top_of_em - 0.5;
	return {
		.image = common::rotate_90_clockwise(glyph.image),
		.left = -(glyph.top + glyph.image.get_height()) - common::round_half_away_from_zero(middle_of_em * pixels_per_em),
		.top = glyph.left,
		.advance = glyph.advance,
	};
}

}

struct GlyphRenderer::Face
{
	explicit Face(const Font& font) :
		library(start_library(), FT_Done_FreeType), face(open_face(library.get(), font)), vertical_glyphs(face)
	{}

	static FT_Library start_library()
	{
		FT_Library started = nullptr;
		check(FT_Init_FreeType(&started), "start");
		return started;
	}

	static FT_Face open_face(FT_Library library, const Font& font)
	{
		FT_Face opened = nullptr;
		check(FT_New_Face(library, font.file, font.face_index, &opened),
			std::string("open ") + font.file + " of the package " + std::string(font.package));
		return opened;
	}

	FT_UInt find_glyph(char16_t character) const
	{
		const FT_UInt glyph = FT_Get_Char_Index(face, character);
		if (glyph == 0)
			throw common::TextError("the font lacks the character " + std::to_string(character));
		return glyph;
	}

	FT_GlyphSlot load(char16_t character, TextFlow flow) const
	{
		FT_UInt index = find_glyph(character);
		if (flow == TextFlow::columns)
			index = vertical_glyphs.find(index).value_or(index);
		check(FT_Load_Glyph(face, index, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP), "load a glyph");
		return face->glyph;
	}

	int pixels_per_em() const { return face->size->metrics.y_ppem; }

	// Columns have full stops in the upper right of the cell, also where the font has no glyph for that.
	GlyphMetrics measure(char16_t character, TextFlow flow) const
	{
		GlyphMetrics glyph = to_pixels(load(character, flow)->metrics, flow, pixels_per_em());
		if (flow == TextFlow::columns && is_full_stop_or_comma(character) && glyph.left < 0.0) {
			glyph.left = -glyph.left - glyph.width;
			glyph.top = pixels_per_em() - glyph.top - glyph.height;
		}
		return glyph;
	}

	std::unique_ptr<FT_LibraryRec_, FT_Error (*)(FT_Library)> library;
	FT_Face face; // released with the library
	VerticalGlyphs vertical_glyphs;
};

GlyphRenderer::GlyphRenderer(const Font& font, int pixels_per_em) : face(std::make_unique<Face>(font))
{
	set_size(pixels_per_em);
}

GlyphRenderer::~GlyphRenderer() = default;
GlyphRenderer::GlyphRenderer(GlyphRenderer&&) noexcept = default;
GlyphRenderer& GlyphRenderer::operator=(GlyphRenderer&&) noexcept = default;

void GlyphRenderer::set_size(int pixels_per_em)
{
	check(FT_Set_Pixel_Sizes(face->face, 0, static_cast<FT_UInt>(pixels_per_em)), "set the size");
}

bool GlyphRenderer::has_glyph(char16_t character) const
{
	return FT_Get_Char_Index(face->face, character) != 0;
}

GlyphMetrics GlyphRenderer::measure(char16_t character, TextFlow flow)
{
	return face->measure(character, flow);
}

Glyph GlyphRenderer::render(char16_t character, TextFlow flow)
{
	if (flow == TextFlow::columns && lies_on_its_side(character) && !face->vertical_glyphs.find(face->find_glyph(character)))
		return turn_clockwise(render(character), face->pixels_per_em());
	const GlyphMetrics metrics = face->measure(character, flow);
	const FT_GlyphSlot slot = face->face->glyph;
	// A bitmap has its place in a line of text, whatever the flow.
	const GlyphMetrics in_line = to_pixels(slot->metrics, TextFlow::lines, face->pixels_per_em());
	check(FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL), "draw a glyph");
	return {
		.image = copy_bitmap(slot->bitmap),
		.left = slot->bitmap_left + common::round_half_away_from_zero(metrics.left - in_line.left),
		.top = -slot->bitmap_top + common::round_half_away_from_zero(metrics.top - in_line.top),
		.advance = metrics.advance,
	};
}

double GlyphRenderer::get_kerning(char16_t left, char16_t right) const
{
	FT_Vector kerning{};
	check(FT_Get_Kerning(
			  face->face, FT_Get_Char_Index(face->face, left), FT_Get_Char_Index(face->face, right), FT_KERNING_UNFITTED, &kerning),
		"read the kerning");
	return static_cast<double>(kerning.x) / units_per_pixel;
}

bool GlyphRenderer::is_bold() const
{
	return (face->face->style_flags & FT_STYLE_FLAG_BOLD) != 0;
}

bool GlyphRenderer::is_italic() const
{
	return (face->face->style_flags & FT_STYLE_FLAG_ITALIC) != 0;
}

common::BasicImage make_bitonal(const Glyph& glyph, int min_coverage)
{
	common::BasicImage bitonal = glyph.image;
	bitonal.binarize(255 - min_coverage);
	const std::optional<common::Box> black = common::find_black_bounding_box(bitonal);
	return black ? common::BasicImage(common::BoxedImage(bitonal, *black)) : common::BasicImage();
}

}
