#pragma once

#include "sample_engine/hash_tables.hpp"
#include "search/models/font_metrics.hpp"

#include <utility>
#include <vector>

// Round numbers, a thousand units an em.
inline ocr::FontDescription make_small_font()
{
	const ocr::GlyphMetrics ideograph = {
		.horizontal_box = {900, 50, 100, -750}, .vertical_box = {400, 900, -400, 100}, .size_full_char = 1000, .height_full_char = 1000};
	const auto make_half = [](common::BasicBox<std::int16_t> in_line, common::BasicBox<std::int16_t> in_column) {
		return ocr::GlyphMetrics{.horizontal_box = in_line, .vertical_box = in_column, .size_full_char = 500, .height_full_char = 1000};
	};
	return {.name = u"Small",
		.features = sample::make_hash_table(std::vector<std::pair<char16_t, ocr::GlyphMetrics>>{
			{u'日', ideograph},
			{u'」', ideograph},
			{u'H', ideograph},
			{u'ー',
				{.horizontal_box = {900, -300, 100, -400},
					.vertical_box = {50, 900, -50, 100},
					.vertical_box_already_rotated = true,
					.size_full_char = 1000,
					.height_full_char = 1000}},
			{u'1', make_half({400, 0, 100, -700}, {150, 900, -150, 200})},
			{u'M', make_half({500, 0, 0, -700}, {250, 900, -250, 200})},
			{u'_', make_half({500, 100, 0, 50}, {250, 1000, -250, 950})},
			{u' ', make_half({}, {})},
		}),
		.kerning = {}};
}
