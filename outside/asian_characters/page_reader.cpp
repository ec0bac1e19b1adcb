#include "page_reader.hpp"

#include "ink_pieces.hpp"
#include "pix_boxes.hpp"

#include <algorithm>
#include <limits>
#include <memory>
#include <utility>

namespace {

// A page whose columns run down is read turned counter-clockwise, so that they become lines, the first one on top.
struct Page
{
	PixOwner pix;
	bool is_turned = false;

	common::PixelBox turn_back(const common::PixelBox& box) const
	{
		const std::int32_t width = pixGetHeight(pix.get()); // of the page as it was
		return is_turned ? common::PixelBox{width - box.top, box.right, width - box.bottom, box.left} : box;
	}
};

// Whether a part of a line goes on in another one, which begins further to the right
bool is_continued(const common::PixelBox& part, const common::PixelBox& next)
{
	const std::int32_t thickness = std::max(part.height(), next.height());
	const std::int32_t overlap = std::min(part.bottom, next.bottom) - std::max(part.top, next.top);
	return 2 * overlap > std::min(part.height(), next.height()) && next.left - part.right < 2 * thickness;
}

std::vector<common::PixelBox> join_parts(std::vector<common::PixelBox> parts)
{
	std::ranges::sort(parts, {}, &common::PixelBox::left);
	std::vector<common::PixelBox> lines;
	for (const common::PixelBox& part : parts) {
		const auto line = std::ranges::find_if(lines, [&](const common::PixelBox& begun) { return is_continued(begun, part); });
		if (line == lines.end())
			lines.push_back(part);
		else
			*line = united(*line, part);
	}
	return lines;
}

// From top to bottom. Leptonica cuts lines where there is a wide gap, as behind a full stop, and sometimes short words along their strokes.
std::vector<common::PixelBox> find_lines(const Page& page)
{
	constexpr l_int32 largest_character = 400; // pixels
	constexpr l_int32 smallest_part = 5;
	constexpr std::int32_t smallest_thickness = 15;
	const std::unique_ptr<Pixa, void (*)(Pixa*)> parts(
		pixExtractTextlines(page.pix.get(), largest_character, largest_character, smallest_part, smallest_part, 0, 0, nullptr),
		[](Pixa* found) { pixaDestroy(&found); });
	std::vector<common::PixelBox> lines;
	for (l_int32 i = 0; i < pixaGetCount(parts.get()); ++i)
		if (const BoxOwner box{pixaGetBox(parts.get(), i, L_CLONE)})
			lines.push_back(from_leptonica(box.get()));
	for (std::size_t nb_before = 0; nb_before != lines.size();) {
		nb_before = lines.size();
		lines = join_parts(std::move(lines));
	}
	std::erase_if(lines, [](const common::PixelBox& line) { return line.height() < smallest_thickness; });
	std::ranges::sort(lines, {}, [](const common::PixelBox& line) { return std::pair(line.top, line.left); });
	return lines;
}

std::vector<ShapeMatch> find_candidates(const PixOwner& glyph, const ShapeDictionary& dictionary)
{
	return glyph ? dictionary.find_nearest(describe_glyph(glyph.get()), nb_candidates) : std::vector<ShapeMatch>();
}

// In columns Latin letters and digits lie on their side, so that they stand upright in the turned page.
std::vector<ShapeMatch> recognize(const Page& page, const common::PixelBox& cell, const ShapeDictionary& dictionary)
{
	const PixOwner glyph = cut_out(page.pix.get(), cell);
	std::vector<ShapeMatch> as_it_stands = find_candidates(glyph, dictionary);
	if (!page.is_turned || as_it_stands.empty())
		return as_it_stands;
	std::vector<ShapeMatch> turned_back = find_candidates(PixOwner(pixRotate90(glyph.get(), 1)), dictionary);
	const bool is_on_its_side = turned_back.empty() || as_it_stands.front().difference < 0.8 * turned_back.front().difference;
	return is_on_its_side ? as_it_stands : turned_back;
}

// The last cell of the best way to cut a line up to some piece of ink
struct Cell
{
	double cost = std::numeric_limits<double>::infinity(); // of all cells up to there
	std::size_t nb_pieces = 0;
	ReadCharacter character{};
};

// Characters fall into pieces, so each row of pieces that isn't too wide is compared with the dictionary. What fits best over the length of
// the line is taken.
ReadLine read_line(const Page& page, const common::PixelBox& line, const ShapeDictionary& dictionary)
{
	constexpr std::size_t most_pieces = 7;
	constexpr double widest = 1.1; // of the line's thickness
	constexpr double gap = 0.2;
	constexpr std::int32_t good_match = 4000; // strokes alone look like some signs exactly, which mustn't make them cheaper
	const PixOwner line_pix = cut_out(page.pix.get(), line);
	const std::vector<common::PixelBox> pieces = line_pix ? find_ink_pieces(line_pix.get()) : std::vector<common::PixelBox>();
	std::vector<Cell> cells(pieces.size() + 1);
	cells[0].cost = 0;
	for (std::size_t first = 0; first < pieces.size(); ++first) {
		common::PixelBox box = pieces[first];
		for (std::size_t end = first + 1; end <= std::min(first + most_pieces, pieces.size()); ++end) {
			box = united(box, pieces[end - 1]);
			if (end > first + 1 && box.width() > widest * line.height())
				break;
			const common::PixelBox in_page = moved(box, line.left, line.top);
			std::vector<ShapeMatch> candidates = recognize(page, in_page, dictionary);
			if (candidates.empty())
				continue;
			const double cost =
				cells[first].cost + std::max(candidates.front().difference, good_match) * (box.width() + gap * line.height());
			if (cost < cells[end].cost)
				cells[end] = {cost, end - first, {page.turn_back(in_page), std::move(candidates)}};
		}
	}

	ReadLine characters;
	for (std::size_t end = pieces.size(); end > 0 && cells[end].nb_pieces > 0; end -= cells[end].nb_pieces)
		characters.push_back(std::move(cells[end].character));
	std::ranges::reverse(characters);
	return characters;
}

}

std::vector<ReadLine> read_page(const PixOwner& page, bool is_vertical, const ShapeDictionary& dictionary)
{
	const Page turned = {.pix = PixOwner(is_vertical ? pixRotate90(page.get(), -1) : pixClone(page.get())), .is_turned = is_vertical};
	std::vector<ReadLine> lines;
	for (const common::PixelBox& line : find_lines(turned))
		if (ReadLine characters = read_line(turned, line, dictionary); !characters.empty())
			lines.push_back(std::move(characters));
	return lines;
}
