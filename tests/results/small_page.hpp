#pragma once

#include "foundation/geometry/polygon.hpp"
#include "tests/results/page_builder.hpp"

#include <memory>
#include <vector>

namespace test_support {

using Place = std::vector<ocr::BasicBlob>; // the candidates for one character
using Word = std::vector<Place>;
using Line = std::vector<Word>;

// Each of these links the elements in order and answers the first one.

inline std::int32_t add_blobs(ocr::BasicOCRResult& result, const Word& places)
{
	std::int32_t next = -1;
	for (auto place = places.rbegin(); place != places.rend(); ++place) {
		std::int32_t alternate = -1;
		for (auto blob = place->rbegin(); blob != place->rend(); ++blob) {
			ocr::BasicBlob record = *blob;
			record.next_blob = next;
			record.first_alternate = alternate;
			alternate = result.blobs.add(record);
		}
		next = alternate;
	}
	return next;
}

inline std::int32_t add_lines(ocr::BasicOCRResult& result, const std::vector<Line>& lines, const common::Box& box)
{
	std::int32_t next_line = -1;
	for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
		std::int32_t next_word = -1;
		for (auto word = line->rbegin(); word != line->rend(); ++word)
			next_word = result.words.add({.next_word = next_word, .first_blob = add_blobs(result, *word), .coordinates = box});
		next_line = result.lines.add({.next_line = next_line, .next_line_in_page = next_line, .first_word = next_word, .coordinates = box});
	}
	return next_line;
}

// One text zone that fills the page.
inline void fill_page(ocr::BasicOCRResult& result, const std::vector<Line>& lines)
{
	const common::Box box = {210.0, 297.0, 0.0, 0.0};
	result.bounding_box = box;
	result.first_zone = result.zones.add({.coordinates = box,
		.polygonal_boundary = std::make_shared<common::PolygonFromZorvSides>(box),
		.first_line = add_lines(result, lines, box)});
}

// Appends a table zone with the cells "a" and "b", "b" over both rows, and "c" below "a". Answers the cells.
struct SmallTable
{
	std::int32_t a;
	std::int32_t b;
	std::int32_t c;
};
inline SmallTable add_table(ocr::BasicOCRResult& result)
{
	const auto add_cell = [&](const std::u16string& text, const common::Box& box, ocr::BasicCell cell) {
		cell.coordinates = box;
		cell.first_line = add_lines(result, {{{{{.value = text, .coordinates = box}}}}}, box);
		return result.cells.add(cell);
	};
	const std::int32_t b = add_cell(u"b", {200, 40, 100, 0}, {.start_col = 1, .row_span = 2});
	const std::int32_t c = add_cell(u"c", {100, 40, 0, 20}, {.next_cell_in_row = b, .start_row = 1});
	const std::int32_t a = add_cell(u"a", {100, 20, 0, 0}, {.next_cell_in_row = b, .next_cell_in_col = c});
	const std::int32_t second_row = result.rows.add({.first_cell = c, .first_line = result.cells[c].first_line});
	const std::int32_t first_row = result.rows.add({.first_cell = a, .first_line = result.cells[a].first_line, .next_row = second_row});
	result.lines[result.cells[a].first_line].next_line_in_row = result.cells[b].first_line;

	const common::Box box = {200, 40, 0, 0};
	page_builder::add_zone(result,
		{.coordinates = box,
			.polygonal_boundary = std::make_shared<common::PolygonFromZorvSides>(box),
			.first_row = first_row,
			.zone_type = ocr::ZoneTypeEnum::ZONE_TABLE});
	return {a, b, c};
}

}
