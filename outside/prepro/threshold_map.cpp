#include "threshold_map.hpp"

#include <algorithm>
#include <cstddef>
#include <utility>

namespace {

// In cells. The widths suit pages of 150 to 600 dpi.
constexpr l_int32 widest_stroke = 13;
constexpr l_int32 text_neighbourhood = 9;
// In blocks of cells.
constexpr l_int32 block_size = 8;
constexpr l_int32 widest_solid_area = 25;

// Means of the cells: noise all but vanishes, strokes stay.
PixOwner average_cells(GreyRows& page)
{
	const std::int32_t nb_columns = page.get_padded_width() / cell_size;
	const std::int32_t nb_rows = (page.get_height() + cell_size - 1) / cell_size;
	PixOwner cells(pixCreate(nb_columns, nb_rows, 8));
	if (!cells)
		return nullptr;
	HookedVector<std::uint16_t> sums(static_cast<std::size_t>(page.get_padded_width()));
	for (std::int32_t row = 0; row < nb_rows; ++row) {
		std::ranges::fill(sums, std::uint16_t{0});
		for (std::int32_t i = 0; i < cell_size; ++i) {
			const std::uint8_t* pixels = page.get(std::min(row * cell_size + i, page.get_height() - 1));
			for (std::size_t x = 0; x < sums.size(); ++x)
				sums[x] = static_cast<std::uint16_t>(sums[x] + pixels[x]);
		}
		l_uint32* line = get_line(cells, row);
		for (std::int32_t column = 0; column < nb_columns; ++column) {
			const std::uint16_t* sum = sums.data() + std::ptrdiff_t{column} * cell_size;
			SET_DATA_BYTE(line, column, static_cast<l_uint8>((sum[0] + sum[1] + sum[2] + sum[3] + 8) / 16));
		}
	}
	return cells;
}

// The paper around solid areas, which are wider than any stroke: without it they would count as dark paper themselves.
PixOwner find_wide_paper(const PixOwner& paper)
{
	const PixOwner blocks(pixScaleGrayMinMax(paper.get(), block_size, block_size, L_CHOOSE_MAX));
	return PixOwner(blocks ? pixCloseGray(blocks.get(), widest_solid_area, widest_solid_area) : nullptr);
}

// How much darker than the paper the ink of the neighbourhood is.
PixOwner find_ink_depth(const PixOwner& paper, const PixOwner& cells)
{
	const PixOwner depth(pixSubtractGray(nullptr, paper.get(), cells.get()));
	return PixOwner(depth ? pixDilateGray(depth.get(), text_neighbourhood, text_neighbourhood) : nullptr);
}

// Ink that is lighter than the usual threshold moves it up, yet never too near to the paper and its noise.
std::int32_t choose_threshold(std::int32_t paper, std::int32_t ink_depth, const BinarizationLevels& levels)
{
	const std::int32_t usual = paper * levels.threshold / 255;
	const std::int32_t ink = paper - ink_depth;
	if (ink <= usual || ink_depth < levels.contrast)
		return usual;
	return std::min(usual + 2 * (ink - usual), paper - ink_depth * 2 / 3);
}

}

ThresholdMaps make_threshold_maps(GreyRows& page, const BinarizationLevels& levels)
{
	const PixOwner cells = average_cells(page);
	PixOwner paper(cells ? pixCloseGray(cells.get(), widest_stroke, widest_stroke) : nullptr);
	if (!paper)
		return {};
	const PixOwner wide_paper = find_wide_paper(paper);
	const PixOwner ink_depth = find_ink_depth(paper, cells);
	if (!wide_paper || !ink_depth)
		return {};

	PixOwner ink(pixCreateTemplate(paper.get()));
	if (!ink)
		return {};
	const l_int32 last_block_column = pixGetWidth(wide_paper.get()) - 1;
	const l_int32 last_block_row = pixGetHeight(wide_paper.get()) - 1;
	for (l_int32 y = 0; y < pixGetHeight(paper.get()); ++y) {
		const l_uint32* wide_line = get_line(wide_paper, std::min(y / block_size, last_block_row));
		const l_uint32* depth_line = get_line(ink_depth, y);
		l_uint32* paper_line = get_line(paper, y);
		l_uint32* ink_line = get_line(ink, y);
		for (l_int32 x = 0; x < pixGetWidth(paper.get()); ++x) {
			const std::int32_t around = GET_DATA_BYTE(wide_line, std::min(x / block_size, last_block_column));
			const std::int32_t level = std::max<std::int32_t>(GET_DATA_BYTE(paper_line, x), around * 5 / 8);
			SET_DATA_BYTE(ink_line, x, static_cast<l_uint8>(choose_threshold(level, GET_DATA_BYTE(depth_line, x), levels)));
			SET_DATA_BYTE(paper_line, x, static_cast<l_uint8>(std::max(level - levels.contrast, 0)));
		}
	}
	return {std::move(ink), std::move(paper)};
}
