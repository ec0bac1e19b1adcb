#include "dark_ground.hpp"

namespace {

// The page without its light strokes, and without dark rules
PixOwner measure_ground(const PixOwner& cells)
{
	constexpr l_int32 widest_rule = 5; // cells
	const PixOwner with_rules = own(pixOpenGray(cells.get(), widest_stroke, widest_stroke));
	return own(pixCloseGray(with_rules.get(), widest_rule, widest_rule));
}

// What is wider than a stroke and holds no paper. All light cells that hang together with a mark are paper.
PixOwner find_areas(const PixOwner& light, const PixOwner& paper_marks)
{
	const PixOwner paper = own(pixSeedfillBinary(nullptr, paper_marks.get(), light.get(), 4));
	const PixOwner others = own(pixInvert(nullptr, paper.get()));
	return own(pixOpenBrick(nullptr, others.get(), widest_stroke, widest_stroke));
}

// Most pages have none, and are spared the closer look.
bool may_have_dark_ground(const PixOwner& light)
{
	const PixOwner wide_paper = own(pixErodeBrick(nullptr, light.get(), widest_stroke, widest_stroke));
	l_int32 is_empty = 0;
	pixZero(find_areas(light, wide_paper).get(), &is_empty);
	return is_empty == 0;
}

// Text is light where it takes less than half of its place. In the white cells of a table, say, it is dark: there the paper may be narrow.
PixOwner mark_paper(const PixOwner& cells, const PixOwner& paper, const PixOwner& ground, std::int32_t contrast)
{
	constexpr l_int32 neighbourhood = 17; // cells
	const l_int32 width = pixGetWidth(cells.get());
	const l_int32 height = pixGetHeight(cells.get());
	const PixOwner average = own(pixBlockconvGray(cells.get(), nullptr, neighbourhood / 2, neighbourhood / 2));
	const PixOwner marks = own(pixCreate(width, height, 1));
	for (l_int32 y = 0; y < height; ++y) {
		for (l_int32 x = 0; x < width; ++x) {
			const std::int32_t darkest = GET_DATA_BYTE(get_line(ground, y), x);
			const std::int32_t lightest = GET_DATA_BYTE(get_line(paper, y), x);
			const bool has_strokes = lightest >= darkest + contrast / 4;
			if (!has_strokes || 2 * GET_DATA_BYTE(get_line(average, y), x) >= darkest + lightest)
				SET_DATA_BIT(get_line(marks, y), x);
		}
	}
	return own(pixOpenBrick(nullptr, marks.get(), widest_stroke, widest_stroke));
}

}

PixOwner find_dark_ground(const PixOwner& cells, const PixOwner& light, const PixOwner& paper, std::int32_t contrast)
{
	if (!may_have_dark_ground(light))
		return nullptr;
	PixOwner ground = measure_ground(cells);
	const PixOwner areas = find_areas(light, mark_paper(cells, paper, ground, contrast));
	const PixOwner text = own(pixAnd(nullptr, areas.get(), light.get()));
	const PixOwner areas_with_text = own(pixSeedfillBinary(nullptr, text.get(), areas.get(), 4));
	const PixOwner others = own(pixInvert(nullptr, areas_with_text.get()));
	pixAddConstantGray(ground.get(), 1);
	pixSetMasked(ground.get(), others.get(), 0);
	return ground;
}
