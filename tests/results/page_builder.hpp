#pragma once

#include "results/basic_ocr_result.hpp"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Builds page results out of text, with a blob of 10 x 10 pixels for each character and a blank of 10 pixels between words.
namespace page_builder {

constexpr double char_size = 10.0;

inline std::int32_t add_blob(ocr::BasicOCRResult& result, std::u16string value, const common::Box& box)
{
	return result.blobs.add({.global_proba = 0.9, .local_proba = 0.9, .value = std::move(value), .coordinates = box, .nb_pixels = 20});
}

inline std::int32_t add_word(ocr::BasicOCRResult& result, std::u16string_view text, double left = 0.0, double top = 0.0)
{
	const double right = left + char_size * static_cast<double>(text.size());
	ocr::BasicWord word{.local_proba = 0.9, .global_proba = 0.9, .coordinates = {right, top + char_size, left, top}};
	for (std::size_t i = text.size(); i-- > 0;) {
		const double x = left + char_size * static_cast<double>(i);
		const std::int32_t blob = add_blob(result, std::u16string(1, text[i]), {x + char_size, top + char_size, x, top});
		result.blobs[blob].next_blob = word.first_blob;
		result.blobs[blob].original_blob = word.first_blob;
		word.first_blob = blob;
	}
	return result.words.add(word);
}

// The text's blanks part its words.
inline std::int32_t add_line(ocr::BasicOCRResult& result, std::u16string_view text, double left = 0.0, double top = 0.0)
{
	const double right = left + char_size * static_cast<double>(text.size());
	const std::int32_t line = result.lines.add({.global_proba = 0.9, .coordinates = {right, top + char_size, left, top}});
	std::int32_t last_word = -1;
	for (std::size_t begin = 0; begin < text.size();) {
		const std::size_t end = std::min(text.find(u' ', begin), text.size());
		const std::int32_t word = add_word(result, text.substr(begin, end - begin), left + char_size * static_cast<double>(begin), top);
		(last_word < 0 ? result.lines[line].first_word : result.words[last_word].next_word) = word;
		last_word = word;
		begin = end + 1;
	}
	return line;
}

// Puts a zone behind the others of the page.
inline std::int32_t add_zone(ocr::BasicOCRResult& result, ocr::BasicZone zone)
{
	std::int32_t last = -1;
	for (std::int32_t id = result.first_zone; id >= 0; id = result.zones[id].next_zone)
		last = id;
	const std::int32_t id = result.zones.add(std::move(zone));
	(last < 0 ? result.first_zone : result.zones[last].next_zone) = id;
	return id;
}

inline std::int32_t add_text_zone(
	ocr::BasicOCRResult& result, const std::vector<std::u16string>& texts, double left = 0.0, double top = 0.0)
{
	std::int32_t first = -1;
	std::int32_t last = -1;
	for (const std::u16string& text : texts) {
		const std::int32_t line = add_line(result, text, left, top);
		(last < 0 ? first : result.lines[last].next_line) = line;
		last = line;
		top += 2 * char_size;
	}
	const std::int32_t zone = add_zone(result, {.first_line = first});
	result.relink_lines_in_page(result.first_zone);
	return zone;
}

struct Cell
{
	std::u16string text;
	ocr::CellSpan row;
	ocr::CellSpan column;
};

// The cells come row by row and have a line each.
inline std::int32_t add_table_zone(
	ocr::BasicOCRResult& result, const std::vector<Cell>& cells, std::int32_t nb_rows, std::int32_t nb_columns)
{
	ocr::BasicZone zone{.zone_type = ocr::ZoneTypeEnum::ZONE_TABLE};
	for (std::int32_t i = 0; i < nb_columns; ++i)
		zone.first_col = result.columns.add({.next_column = zone.first_col});
	std::vector<std::int32_t> rows;
	for (std::int32_t i = 0; i < nb_rows; ++i) {
		rows.push_back(result.rows.add({}));
		(i == 0 ? zone.first_row : result.rows[rows[static_cast<std::size_t>(i) - 1]].next_row) = rows.back();
	}
	std::vector<std::int32_t> last_cells(rows.size(), -1);
	std::vector<std::int32_t> last_lines(rows.size(), -1);
	for (const Cell& cell : cells) {
		const auto row = static_cast<std::size_t>(cell.row.start);
		const std::int32_t line = add_line(result, cell.text);
		const std::int32_t id = result.cells.add({
			.first_line = line,
			.start_row = cell.row.start,
			.start_col = cell.column.start,
			.row_span = cell.row.span,
			.col_span = cell.column.span,
		});
		(last_cells[row] < 0 ? result.rows[rows[row]].first_cell : result.cells[last_cells[row]].next_cell_in_row) = id;
		(last_lines[row] < 0 ? result.rows[rows[row]].first_line : result.lines[last_lines[row]].next_line_in_row) = line;
		last_cells[row] = id;
		last_lines[row] = line;
	}
	const std::int32_t id = add_zone(result, zone);
	result.relink_lines_in_page(result.first_zone);
	return id;
}

}
