#include "page/table/blocks/text_blocks.hpp"

#include "page/table/blocks/block_search.hpp"
#include "page/table/rows_of_texts.hpp"

#include <algorithm>
#include <cstddef>
#include <limits>
#include <numeric>

namespace ocr {

namespace {

CellExtent get_width(const PixelBox& box)
{
	return {.begin = box.left, .end = box.right};
}

// Lines that stand beside one another, and the rows of such lines below them as long as the same white parts them.
class SideBySide
{
public:
	SideBySide(BlockLineSet& its_set, std::vector<TableBlock>& tables) : set(its_set), found(tables) {}

	void search(const std::vector<std::int32_t>& lines)
	{
		std::vector<std::int32_t> rows;
		std::vector<std::int32_t> row;
		std::int32_t bottom = 0;
		for (const std::int32_t line : lines) {
			if (!row.empty() && set.lines[line].box.top >= bottom) {
				add_row(rows, row);
				row.clear();
			}
			bottom = row.empty() ? set.lines[line].box.bottom : std::max(bottom, set.lines[line].box.bottom);
			row.push_back(line);
		}
		add_row(rows, row);
		close(rows);
	}

private:
	std::vector<CellExtent> find_gaps(const std::vector<std::int32_t>& lines) const
	{
		std::vector<CellExtent> widths;
		std::int32_t height = 0;
		for (const std::int32_t line : lines) {
			widths.push_back(get_width(set.lines[line].box));
			height = std::max(height, set.lines[line].box.height());
		}
		std::vector<CellExtent> gaps = find_white(std::move(widths));
		std::erase_if(gaps, [&](const CellExtent& gap) { return gap.length() < height * 2 / 3; });
		return gaps;
	}

	void add_row(std::vector<std::int32_t>& rows, const std::vector<std::int32_t>& row)
	{
		if (!rows.empty()) {
			std::vector<std::int32_t> all = rows;
			all.insert(all.end(), row.begin(), row.end());
			const std::int32_t distance = set.lines[row.front()].box.top - set.lines[rows.back()].box.bottom;
			if (distance <= 4 * set.lines[row.front()].box.height() && find_gaps(all).size() >= find_gaps(rows).size()) {
				rows = std::move(all);
				return;
			}
			close(rows);
		}
		rows = find_gaps(row).empty() ? std::vector<std::int32_t>() : row;
	}

	void close(std::vector<std::int32_t>& rows)
	{
		if (rows.empty())
			return;
		const std::vector<CellExtent> gaps = find_gaps(rows);
		CellBand columns;
		for (const std::int32_t line : rows) {
			const PixelBox& box = set.lines[line].box;
			BarsAround around{.before = std::numeric_limits<std::int32_t>::min(), .behind = std::numeric_limits<std::int32_t>::max()};
			for (const CellExtent& gap : gaps) {
				if (gap.end <= box.left)
					around.before = gap.end;
				else if (gap.begin >= box.right && gap.begin < *around.behind)
					around.behind = gap.begin;
			}
			columns[around].push_back(
				{.lines = {set.lines[line].line_id}, .rows = {.begin = box.top, .end = box.bottom}, .columns = get_width(box)});
		}
		if (is_table_of_texts(set.result, columns)) {
			TableBlock block{.id = rows.front(), .box = set.lines[rows.front()].box};
			for (const std::int32_t line : rows)
				take_line(set, block, line);
			found.push_back(std::move(block));
		}
		rows.clear();
	}

	BlockLineSet& set;
	std::vector<TableBlock>& found;
};

}

std::vector<TableBlock> detect_blocks_of_texts(BlockLineSet& set)
{
	std::vector<TableBlock> found;
	std::vector<std::int32_t> lines(set.lines.size());
	std::iota(lines.begin(), lines.end(), 0);
	SideBySide(set, found).search(lines);
	return found;
}

}
