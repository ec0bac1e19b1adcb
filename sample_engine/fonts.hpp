#pragma once

#include "results/interfaces/enumerations.hpp"

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace sample {

enum class FontUse
{
	training,
	shapes, // trained with its glyphs alone: where they stand in a line is as in others
	testing // never trained with
};

enum class FontStyle
{
	serif,
	sans,
	brush
};

struct Font
{
	std::string_view name; // of this table
	std::string_view package;
	const char* file;
	int face_index;
	common::LanguageTag language;
	FontUse use;
	FontStyle style;
};

std::span<const Font> all_fonts();
std::vector<Font> find_fonts(common::LanguageTag language, FontUse use, const std::vector<std::string>& left_out = {});
std::vector<Font> find_fonts_with_shapes(common::LanguageTag language, const std::vector<std::string>& left_out = {}); // of both kinds
const Font& find_font(std::string_view name);                    // throws when there is none
std::string describe_files(const std::vector<Font>& used_fonts); // changes with another version of a font

}
