#pragma once

#include "foundation/geometry/polygon.hpp"
#include "foundation/image/basic_image.hpp"
#include "foundation/image/box.hpp"
#include "foundation/util/metadata.hpp"
#include "foundation/util/progress_monitors.hpp"
#include "foundation/util/rounding.hpp"
#include "results/basic_ocr_result.hpp"
#include "results/interfaces/page_reconstructor.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace test_support {

struct LineOfText
{
	std::u16string_view text; // blanks part its words
	common::Box box;          // its characters share the length of it
};

constexpr common::Box box_at(double left, double top, double width, double height)
{
	return {left + width, top + height, left, top};
}

// From the left to the right, or from the top to the bottom.
constexpr common::StraightLine rule(
	common::BasicPoint<std::int32_t> start, common::BasicPoint<std::int32_t> end, std::int32_t thickness = 3)
{
	return {.end_point = end, .start_point = start, .thickness = thickness};
}

// A recognised A4 page with its lines in one text zone, as page steps get it. The ids of lines and bars are their places in the lists.
class PageOfLines : public ocr::BasicOCRResult
{
public:
	explicit PageOfLines(const std::vector<LineOfText>& texts, const std::vector<common::StraightLine>& rules = {},
		common::TextDirection direction = common::TextDirection::horizontal)
	{
		set_page_bounding_box(box_at(0, 0, 2480, 3508));
		ocr::BasicZone zone{.text_direction = direction};
		for (const LineOfText& line : texts) {
			const std::int32_t id = add_line(line, direction);
			(id == 0 ? zone.first_line : lines[id - 1].next_line) = id;
			zone.coordinates = id == 0 ? line.box : united(zone.coordinates, line.box);
		}
		zone.polygonal_boundary = make_shape(zone.coordinates);
		first_zone = zones.add(zone);
		relink_lines_in_page(first_zone);
		for (const common::StraightLine& line : rules)
			add_bar(line);
	}

private:
	static std::shared_ptr<common::Polygon> make_shape(const common::Box& box)
	{
		return box.width() > 0 && box.height() > 0 ? std::make_shared<common::PolygonFromZorvSides>(box) : nullptr;
	}

	std::int32_t add_line(const LineOfText& line, common::TextDirection direction)
	{
		const bool is_vertical = direction == common::TextDirection::vertical;
		const double length = is_vertical ? line.box.height() : line.box.width();
		const double size = is_vertical ? line.box.width() : line.box.height();
		const double advance = length / static_cast<double>(std::max<std::size_t>(line.text.size(), 1));
		std::int32_t last_word = -1;
		std::int32_t last_blob = -1;
		const std::int32_t id = lines.add({.global_proba = 0.9, .coordinates = line.box});
		for (std::size_t i = 0; i < line.text.size(); ++i) {
			if (line.text[i] == u' ') {
				last_blob = -1;
				continue;
			}
			common::Box box = line.box;
			const double begin = advance * static_cast<double>(i);
			(is_vertical ? box.bottom : box.right) = (is_vertical ? box.top : box.left) + begin + advance;
			(is_vertical ? box.top : box.left) += begin;
			const std::int32_t blob = blobs.add({.global_proba = 0.9,
				.local_proba = 0.9,
				.value = std::u16string(1, line.text[i]),
				.coordinates = box,
				.font_size = common::round_half_away_from_zero(size * 2.4), // tenths of a point at 300 dpi
				.stroke_width = static_cast<float>(size / 10),
				.nb_pixels = common::round_half_away_from_zero(advance * size / 4),
				.text_direction = direction});
			if (last_blob < 0) {
				const std::int32_t word = words.add({.first_blob = blob, .local_proba = 0.9, .global_proba = 0.9, .coordinates = box});
				(last_word < 0 ? lines[id].first_word : words[last_word].next_word) = word;
				last_word = word;
			} else {
				blobs[last_blob].next_blob = blob;
				blobs[last_blob].original_blob = blob;
				words[last_word].coordinates = united(words[last_word].coordinates, box);
			}
			last_blob = blob;
		}
		return id;
	}

	void add_bar(const common::StraightLine& line)
	{
		const auto [first_x, last_x] = std::minmax(line.start_point.x, line.end_point.x);
		const auto [first_y, last_y] = std::minmax(line.start_point.y, line.end_point.y);
		const double half = line.thickness / 2.0;
		const bool is_level = last_x - first_x >= last_y - first_y;
		const common::Box box = is_level
			? common::Box{static_cast<double>(last_x), last_y + half, static_cast<double>(first_x), first_y - half}
			: common::Box{last_x + half, static_cast<double>(last_y), first_x - half, static_cast<double>(first_y)};
		const std::int32_t id = bars.add({.coordinates = box, .straight_line = line});
		(id == 0 ? first_bar : bars[id - 1].next_bar) = id;
	}
};

// Most steps don't look at the image.
inline void run_step(ocr::PageReconstructor& step, ocr::BasicOCRResult& page,
	const common::Image& image = common::BasicImage(8, 8, common::ImageKind::bitonal))
{
	common::DummyProgressMonitor monitor;
	ocr::MetaData metadata;
	step.run(page, image, common::LanguageTag::JAPANESE, monitor, metadata);
	EXPECT_EQ(page.find_broken_link(), "");
}

}
