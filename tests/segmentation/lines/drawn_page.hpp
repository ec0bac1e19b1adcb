#pragma once

#include "segmentation/lines/segmentation_context.hpp"
#include "tests/segmentation/lines/filled_container.hpp"

#include <algorithm>
#include <cstdint>
#include <vector>

namespace test_support {

using Boxes = std::vector<common::PixelBox>;

// Letters of a line: thin upright strokes.
inline Boxes draw_letters(std::int32_t left, std::int32_t top, std::int32_t nb_letters, std::int32_t height = 30)
{
	constexpr std::int32_t pitch = 20;
	Boxes letters;
	for (std::int32_t i = 0; i < nb_letters; ++i)
		letters.push_back({left + pitch * i + 3, top + height, left + pitch * i, top});
	return letters;
}

inline Boxes joined(const std::vector<Boxes>& groups)
{
	Boxes all;
	for (const Boxes& group : groups)
		all.insert(all.end(), group.begin(), group.end());
	return all;
}

// What stands on a small page. No two boxes touch.
struct Drawing
{
	std::vector<Boxes> lines{};
	Boxes pictures{};
	Boxes vertical_bars{};
	common::TextDirection direction = common::TextDirection::horizontal;
};

class DrawnPage : public FilledContainer
{
public:
	static constexpr std::int32_t size = 1000;

	explicit DrawnPage(const Drawing& drawing) :
		FilledContainer(draw_boxes(size, size, joined({joined(drawing.lines), drawing.pictures})), drawing.direction),
		context{{}, draw_boxes(size, size, drawing.vertical_bars)}, bars(context.table_borders)
	{
		for (const Boxes& line : drawing.lines) {
			for (const common::PixelBox& box : line)
				merge_text_lines((*this)[line.front()].find_first(), (*this)[box]);
		}
		for (const common::PixelBox& box : drawing.pictures)
			move(ocr_rnn::Category::text, ocr_rnn::Category::images, (*this)[box]);
		for (common::ConnectedComponent& bar : bars)
			add(ocr_rnn::Category::vertical_bars, add_candidate(bar));
		for (ocr_rnn::TextElementCandidate& candidate : candidates)
			candidate.get_average_stroke_width(direction);
	}

	ocr_rnn::TextElementCandidate& operator[](const common::PixelBox& box)
	{
		return *std::ranges::find(candidates, common::to_double(box), &ocr_rnn::TextElementCandidate::get_box);
	}
	bool are_one_line(const common::PixelBox& a, const common::PixelBox& b) { return &(*this)[a].find_first() == &(*this)[b].find_first(); }

	const ocr_rnn::SegmentationContext context;

private:
	common::ConnectedComponentsOfImage bars;
};

}
