#include "results/debug/dia_dump.hpp"

#include <array>
#include <iomanip>
#include <sstream>

namespace common {

namespace {

constexpr std::array line_and_word_shades = {0.75, 0.5, 0.25};
constexpr std::array blob_shades = {0.85, 0.4, 0.7, 0.25, 0.55, 0.1};

}

std::string DiaShades::next_line()
{
	red = line_and_word_shades[++nb_lines % line_and_word_shades.size()];
	green = 1.0;
	blue = 1.0;
	return ExportToDia::to_hex_colour(red, green, blue);
}

std::string DiaShades::next_word()
{
	green = line_and_word_shades[++nb_words % line_and_word_shades.size()];
	blue = 1.0;
	return ExportToDia::to_hex_colour(red, green, blue);
}

std::string DiaShades::next_blob()
{
	blue = blob_shades[++nb_blobs % blob_shades.size()];
	return ExportToDia::to_hex_colour(red, green, blue);
}

std::string print_proba(double proba)
{
	std::ostringstream text;
	text << std::fixed << std::setprecision(2) << proba;
	return text.str();
}

}
