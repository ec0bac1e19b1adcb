#pragma once

#include "benchmarks/pages/book_page.hpp"

#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

namespace pages {

struct TextArea
{
	common::BasicPoint<std::int32_t> corner; // where its first line begins: the upper left one, of columns the upper right one
	double length = 0.0;                     // of its lines, in pixels
	std::size_t nb_lines = 0;
	test_support::TextStyle style;
};

// What stands where on a page
struct Sheet
{
	std::int32_t resolution = 300;
	std::int32_t width = 0;
	std::int32_t height = 0;
	std::vector<TextArea> text; // in reading order
	std::optional<common::PixelBox> picture;
	std::vector<common::PixelBox> picture_boxes; // of a diagram, each around a text; two in a row
	std::optional<common::PixelBox> dashed_frame;
	std::vector<common::PixelBox> dark_areas; // with white text
};

Sheet lay_out(const PageStyle& style, std::string_view font);

}
