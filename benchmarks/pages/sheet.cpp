/*
 * Plans a page in pixels without drawing it: where each block of text, picture, frame and dark
 * ground goes. A Layouter starts with the room inside the margins; each step fills an area with
 * lines, takes some off its front and appends them to the sheet in reading order. Headings and
 * small print also shrink the room for what follows, so the order of the steps is the order on the
 * page. The geometry is written for both flows: lines stack downwards, columns from right to left.
 */
#include "benchmarks/pages/sheet.hpp"

#include "foundation/util/rounding.hpp"

#include <utility>

namespace pages {

namespace {

using common::PixelBox;
using common::round_half_away_from_zero;
using sample::TextFlow;
using test_support::TextStyle;

constexpr double line_pitch = 1.5; // in em
constexpr int small_points = 7;

std::int32_t get_pitch(const TextStyle& style)
{
	return round_half_away_from_zero(line_pitch * style.pixels_per_em);
}

// As many lines as fit
TextArea fill(const PixelBox& room, const TextStyle& style)
{
	const bool in_lines = style.flow == TextFlow::lines;
	// The first line needs one em and each further one 1.5 em. A room of 10 em gives (10 - 1) /
	// 1.5 = 6, plus 1 = 7 lines. A room of less than one em still gets one line, as the quotient
	// is cut to 0.
	const double nb_ems = static_cast<double>(in_lines ? room.height() : room.width()) / style.pixels_per_em;
	return {.corner = {in_lines ? room.left : room.right, room.top},
		.length = static_cast<double>(in_lines ? room.width() : room.height()),
		.nb_lines = static_cast<std::size_t>((nb_ems - 1.0) / line_pitch) + 1,
		.style = style};
}

// The first lines of an area, which keeps the others
TextArea take_lines(TextArea& area, std::size_t nb_lines)
{
	// The count is unsigned, so no more lines may be taken than the area has. Callers also drop
	// the result to leave lines blank.
	TextArea taken = area;
	taken.nb_lines = nb_lines;
	area.nb_lines -= nb_lines;
	const std::int32_t depth = static_cast<std::int32_t>(nb_lines) * get_pitch(area.style);
	if (area.style.flow == TextFlow::lines)
		area.corner.y += depth;
	else
		area.corner.x -= depth;
	return taken;
}

// A box lists right, bottom, left, top. The last line adds one em rather than a whole pitch: 3
// lines of 40 pixels are 2 * 60 + 40 = 160 deep.
PixelBox get_box(const TextArea& area)
{
	const std::int32_t length = round_half_away_from_zero(area.length);
	const std::int32_t depth = (static_cast<std::int32_t>(area.nb_lines) - 1) * get_pitch(area.style) + area.style.pixels_per_em;
	const auto [x, y] = area.corner;
	return area.style.flow == TextFlow::lines ? PixelBox{x + length, y + depth, x, y} : PixelBox{x, y + length, x - depth, y};
}

// Builds one sheet and is then spent, since lay_out() moves the sheet out. It keeps a reference to
// the page style, which must outlive it.
class Layouter
{
public:
	Layouter(const PageStyle& page_style, std::string_view font);

	Sheet lay_out();

private:
	// Depends on the resolution, which must be set before: 7 points are 29 pixels at 300 dpi and
	// 19 at 200.
	int to_pixels(double points) const { return round_half_away_from_zero(points * sheet.resolution / 72.0); }
	TextStyle scale(double factor) const;
	void set_heading(const TextStyle& heading);
	void set_around_picture();
	void set_diagram();
	PixelBox set_framed();
	void set_on_dark_ground();
	void set_below_heading();
	void set_small_print(std::size_t nb_usual_lines); // above it

	const PageStyle& style;
	Sheet sheet;
	PixelBox room; // that is left
	TextStyle body;
};

Layouter::Layouter(const PageStyle& page_style, std::string_view font) : style(page_style)
{
	constexpr double page_width = 1748 / 300.0; // A5, in inches
	constexpr double page_height = 2480 / 300.0;
	constexpr double margin = 130 / 300.0;
	// Must come first, as the size, the margins and the size of the text below all follow from the
	// resolution. At 200 dpi the page is 1165 by 1653 pixels with margins of 87.
	if (style.trouble == Trouble::small_print || style.trouble == Trouble::footnotes)
		sheet.resolution = 200;
	sheet.width = round_half_away_from_zero(page_width * sheet.resolution);
	sheet.height = round_half_away_from_zero(page_height * sheet.resolution);
	const std::int32_t edge = round_half_away_from_zero(margin * sheet.resolution);
	room = {sheet.width - edge, sheet.height - edge, edge, edge};
	body = {.font = font,
		.latin_font = style.latin_font,
		.pixels_per_em = to_pixels(style.points),
		.line_pitch = line_pitch,
		.letter_spacing = style.letter_spacing,
		.flow = style.flow};
}

Sheet Layouter::lay_out()
{
	if (style.has_heading)
		set_heading(scale(2.0));
	switch (style.trouble) {
	case Trouble::photograph:
		set_around_picture();
		break;
	case Trouble::diagram:
		// Puts the picture in place, which set_diagram() then divides.
		set_around_picture();
		set_diagram();
		break;
	case Trouble::dashed_frame:
		sheet.dashed_frame = set_framed();
		break;
	case Trouble::dark_ground:
		set_on_dark_ground();
		break;
	case Trouble::heading:
		set_below_heading();
		break;
	case Trouble::small_print:
		set_small_print(fill(room, body).nb_lines / 2);
		break;
	case Trouble::footnotes:
		body = scale(1.2); // else all the page would be small print
		set_small_print(fill(room, body).nb_lines * 5 / 6);
		break;
	// The other troubles don't change where the text stands.
	default:
		sheet.text.push_back(fill(room, body));
	}
	// A member isn't moved by a plain return; without the move the sheet would be copied.
	return std::move(sheet);
}

TextStyle Layouter::scale(double factor) const
{
	TextStyle scaled = body;
	scaled.pixels_per_em = round_half_away_from_zero(factor * body.pixels_per_em);
	return scaled;
}

void Layouter::set_heading(const TextStyle& heading)
{
	// After one line is taken, the corner of the area lies one heading pitch further on, and the
	// room begins there. A heading of 80 pixels moves it by 120, which leaves a gap of 40. The
	// flow of the heading, not of the body, chooses the side that gives way.
	TextArea line = fill(room, heading);
	sheet.text.push_back(take_lines(line, 1));
	if (heading.flow == TextFlow::lines)
		room.top = line.corner.y;
	else
		room.right = line.corner.x;
}

// The picture stands at the end of the lines, with more of them before and after it.
void Layouter::set_around_picture()
{
	constexpr double part_beside = 0.45; // of the length of a line
	TextArea rest = fill(room, body);
	const std::size_t nb_lines = rest.nb_lines;
	sheet.text.push_back(take_lines(rest, nb_lines / 4));
	TextArea beside = take_lines(rest, nb_lines / 2);
	// Taken before the lines are shortened, so that the picture reaches to their full length.
	PixelBox picture = get_box(beside);
	beside.length *= part_beside;
	const PixelBox text = get_box(beside);
	if (body.flow == TextFlow::lines)
		picture.left = text.right + body.pixels_per_em;
	else
		picture.top = text.bottom + body.pixels_per_em;
	sheet.text.push_back(beside);
	sheet.text.push_back(rest);
	sheet.picture = picture;
}

void Layouter::set_diagram()
{
	constexpr int nb_rows = 3;
	constexpr int nb_columns = 2;
	constexpr double box_part = 0.7; // of its place
	TextStyle label = body;
	label.pixels_per_em = to_pixels(small_points);
	// Labels are horizontal even where the page is in columns.
	label.flow = TextFlow::lines;
	const std::int32_t padding = label.pixels_per_em / 2;
	const std::int32_t place_width = sheet.picture->width() / nb_columns;
	const std::int32_t place_height = sheet.picture->height() / nb_rows;
	for (int i = 0; i < nb_rows * nb_columns; ++i) {
		// The places are counted row by row: number 3 is in column 1 of row 1. The part of a place
		// that its box leaves free separates it from the next.
		const std::int32_t left = sheet.picture->left + i % nb_columns * place_width;
		const std::int32_t top = sheet.picture->top + i / nb_columns * place_height;
		const PixelBox box{
			left + round_half_away_from_zero(box_part * place_width), top + round_half_away_from_zero(box_part * place_height), left, top};
		sheet.picture_boxes.push_back(box);
		// Two pitches are about 3 em, which gives (3 - 1) / 1.5 = 1, plus 1 = 2 lines.
		sheet.text.push_back(
			fill({box.right - padding, box.top + padding + 2 * get_pitch(label), box.left + padding, box.top + padding}, label));
	}
}

// Tells where the frame goes, around the text in the middle of the page.
PixelBox Layouter::set_framed()
{
	TextArea rest = fill(room, body);
	const std::size_t nb_lines = rest.nb_lines;
	sheet.text.push_back(take_lines(rest, nb_lines / 3));
	take_lines(rest, 1);
	TextArea framed = take_lines(rest, nb_lines / 3);
	take_lines(rest, 1);

	const std::int32_t em = body.pixels_per_em;
	// An em less at both ends, so that the frame, an em outside its text, is flush with the lines
	// around it.
	framed.length -= 2.0 * em;
	(body.flow == TextFlow::lines ? framed.corner.x : framed.corner.y) += em;
	const PixelBox text = get_box(framed);
	sheet.text.push_back(framed);
	sheet.text.push_back(rest);
	return {text.right + em, text.bottom + em, text.left - em, text.top - em};
}

void Layouter::set_on_dark_ground()
{
	const std::int32_t em = body.pixels_per_em;
	const std::int32_t padding = em / 2;
	set_heading(scale(1.5));
	// The heading is the last text only until set_framed() adds more, so its box is taken here.
	const PixelBox heading = get_box(sheet.text.back());
	// The dark ground reaches half an em beyond the heading, so the text moves on by an em.
	if (body.flow == TextFlow::lines)
		room.top += em;
	else
		room.right -= em;
	sheet.dark_areas = {{heading.right + padding, heading.bottom + padding, heading.left - padding, heading.top - padding}, set_framed()};
}

void Layouter::set_below_heading()
{
	const std::int32_t gutter = 2 * body.pixels_per_em;
	TextStyle heading = scale(2.0);
	heading.flow = TextFlow::lines;
	set_heading(heading);
	PixelBox first = room;
	PixelBox second = room;
	if (body.flow == TextFlow::lines) {
		// From 130 to 1618 with a gutter of 80, the first column ends at 834 and the second begins
		// at 914, both 704 wide.
		first.right = (room.left + room.right - gutter) / 2;
		second.left = first.right + gutter;
	} else {
		first.bottom = (room.top + room.bottom - gutter) / 2;
		second.top = first.bottom + gutter;
	}
	sheet.text.push_back(fill(first, body));
	sheet.text.push_back(fill(second, body));
}

void Layouter::set_small_print(std::size_t nb_usual_lines)
{
	TextArea usual = fill(room, body);
	sheet.text.push_back(take_lines(usual, nb_usual_lines));
	// The small print begins where the next usual line would have stood, and fills all that is
	// left.
	if (body.flow == TextFlow::lines)
		room.top = usual.corner.y;
	else
		room.right = usual.corner.x;
	TextStyle small = body;
	small.pixels_per_em = to_pixels(small_points);
	sheet.text.push_back(fill(room, small));
}

}

Sheet lay_out(const PageStyle& style, std::string_view font)
{
	return Layouter(style, font).lay_out();
}

}
