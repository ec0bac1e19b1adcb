#pragma once

#include "foundation/image/basic_image.hpp"
#include "foundation/image/box.hpp"

#include <cstdint>
#include <span>
#include <string_view>

namespace pages {

// What pages have as people bring them.
enum class Trouble : std::uint8_t
{
	none,
	photograph,   // beside the text; every other one printed in dots
	diagram,      // boxes and arrows with small text, beside the text
	dark_edge,    // at two sides of the page, as copies of books have them
	dashed_frame, // around some of the text
	dark_ground,  // of a heading and some of the text, which are white
	heading,      // in a horizontal line over two columns, or over two tiers of vertical text
	small_print,  // of 7 points below text of the usual size, at 200 dpi
	footnotes,    // a few lines of the same, below larger text
	tilt,         // by 1 to 2 degrees
	photocopy,    // ink that is spread by a pixel, and specks
	watermark     // large grey characters across the text, in black dots
};

struct NamedTrouble
{
	std::string_view name;
	Trouble trouble;
};

std::span<const NamedTrouble> all_troubles();
std::string_view get_name(Trouble trouble);

// All draw onto a grey page. The same number gives the same picture.
void draw_photograph(common::BasicImage& page, const common::PixelBox& box, unsigned number);
void draw_rectangle(common::BasicImage& page, const common::PixelBox& box, std::int32_t dash = 0); // dashes of so many pixels, or none
void invert(common::BasicImage& page, const common::PixelBox& box);
void draw_arrow(common::BasicImage& page, common::BasicPoint<std::int32_t> start, common::BasicPoint<std::int32_t> end); // level or upright
void darken_edges(common::BasicImage& page, unsigned number);
void photocopy(common::BasicImage& page, unsigned number);
void add_watermark(common::BasicImage& page, unsigned number);

}
