#pragma once

#include "search/paths/a_star.hpp"
#include "tests/results/page_builder.hpp"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <random>
#include <string>
#include <vector>

// Results with alternatives, and what a search makes of them.
namespace readings {

// Puts another reading behind `blob` that goes on where `next` begins.
inline std::int32_t add_alternative(ocr::BasicOCRResult& text, std::int32_t blob, std::u16string value, double proba, std::int32_t next)
{
	const std::int32_t id = page_builder::add_blob(text, std::move(value), text.blobs[blob].coordinates);
	text.blobs[id].local_proba = proba;
	text.blobs[id].next_blob = next;
	while (text.blobs[blob].first_alternate != -1)
		blob = text.blobs[blob].first_alternate;
	text.blobs[blob].first_alternate = id;
	return id;
}

// Every place of a line has so many readings of equal size; the first one is mostly the best.
inline std::int32_t add_ambiguous_line(ocr::BasicOCRResult& text, std::size_t length, int nb_readings, std::mt19937& random)
{
	std::uniform_int_distribution<int> character(u'一', u'一' + 999);
	std::uniform_int_distribution<std::int32_t> nb_pixels(60, 300);
	std::normal_distribution<double> right(0.75, 0.15);
	std::normal_distribution<double> wrong(0.45, 0.15);
	const auto to_proba = [](double value) { return std::clamp(value, 0.01, 0.99); };

	const std::int32_t line = page_builder::add_line(text, std::u16string(length, u'字'));
	for (std::int32_t blob = text.get_first_blob(text.get_first_word(line)); blob != -1; blob = text.get_next_blob(blob)) {
		text.blobs[blob].value = static_cast<char16_t>(character(random));
		text.blobs[blob].local_proba = to_proba(right(random));
		text.blobs[blob].nb_pixels = nb_pixels(random);
		for (int i = 1; i < nb_readings; ++i) {
			const std::u16string value(1, static_cast<char16_t>(character(random)));
			const std::int32_t other = add_alternative(text, blob, value, to_proba(wrong(random)), text.get_next_blob(blob));
			text.blobs[other].nb_pixels = text.blobs[blob].nb_pixels;
		}
	}
	return line;
}

inline std::u16string read_best_path(const ocr::ShortestPathResult& search, ocr::ExplicitWFST& graph)
{
	std::vector<std::u16string> values;
	ocr::NodeHandle node = search.get_best_end_node();
	for (ocr::NodeHandle parent = search.get_parent_node(node); !(parent == node); parent = search.get_parent_node(node)) {
		values.push_back(graph.get_arc_label(search.get_parent_arc(node)).get_value());
		node = parent;
	}
	std::u16string reading;
	for (auto value = values.rbegin(); value != values.rend(); ++value)
		reading += *value;
	return reading;
}

}
