#pragma once

#include "segmentation/lines/candidate_container.hpp"
#include "tests/support/pictures.hpp"
#include "tests/support/text_page.hpp"

#include <cstddef>
#include <initializer_list>
#include <iterator>

namespace test_support {

// Every component of a page is text, a line of its own. Their ids go by the first row, then by the first column.
class FilledContainer : public ocr_rnn::TextElementCandidateContainer
{
public:
	explicit FilledContainer(const common::ImageAsRuns& page, common::TextDirection line_direction = common::TextDirection::horizontal) :
		TextElementCandidateContainer("regular", line_direction,
			{static_cast<double>(page.get_width()), static_cast<double>(page.get_height()), 0, 0}, common::ConnectedComponentsOfImage(page))
	{
		for (common::ConnectedComponent& component : components)
			add(ocr_rnn::Category::text, add_candidate(component));
	}
	explicit FilledContainer(const Picture& picture, common::TextDirection line_direction = common::TextDirection::horizontal) :
		FilledContainer(from_picture(picture), line_direction)
	{}
	explicit FilledContainer(const TextPage& page, common::TextDirection line_direction = common::TextDirection::horizontal) :
		FilledContainer(common::ImageAsRuns(page.make_bitonal()), line_direction)
	{}

	ocr_rnn::TextElementCandidate& operator[](std::size_t id) { return *std::next(candidates.begin(), static_cast<std::ptrdiff_t>(id)); }

	// Makes one line of text out of them and answers its head.
	ocr_rnn::TextElementCandidate& join(std::initializer_list<std::size_t> ids)
	{
		ocr_rnn::TextElementCandidate* line = &(*this)[*ids.begin()];
		for (const std::size_t id : ids)
			line = &merge_text_lines(*line, (*this)[id]);
		return *line;
	}
};

// White, with black rectangles.
inline common::ImageAsRuns draw_boxes(std::int32_t width, std::int32_t height, const std::vector<common::PixelBox>& boxes)
{
	common::ImageAsRuns page(width, height);
	for (const common::PixelBox& box : boxes) {
		common::ImageAsRuns rectangle(box.width(), box.height());
		rectangle.append_rectangle(0, box.height(), 0, box.width());
		page.unite(rectangle, box.left, box.top);
	}
	return page;
}

}
