/*
 * Aligns the true text of a page with what was read there by edit distance, and gives each pair
 * that differs a kind of error. Control enters at find_errors, which moves what was read in the
 * picture to the end, then aligns twice: with the lines as they were read and with the lines
 * sorted by their place on the page. The list with fewer errors wins. Pairs point into the two
 * vectors handed to align, so these must outlive them, while the errors hold copies.
 */
#include "benchmarks/pages/comparison.hpp"

#include "foundation/text/unicode_classes.hpp"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <map>

namespace pages {

namespace {

using common::BasicPoint;
using common::Box;

// One character of both texts, or of one alone
struct Pair
{
	const TrueCharacter* truth = nullptr;
	const ReadCharacter* read = nullptr;

	// Exact equality, though the alignment lets half and full width match at no cost. Such a pair
	// is not right and is listed as ErrorKind::width.
	bool is_right() const { return truth && read && truth->character == read->character; }
};

bool is_same_text(char16_t truth, char16_t read)
{
	return common::fullwidth_to_ascii(truth) == common::fullwidth_to_ascii(read);
}

enum class Step : std::uint8_t
{
	both,
	truth_alone,
	read_alone
};

// The last step of the cheapest way to each pair of lengths
class EditTable
{
public:
	EditTable(const std::vector<TrueCharacter>& truth, const std::vector<ReadCharacter>& read) :
		width(read.size() + 1), steps((truth.size() + 1) * width)
	{
		// One row of costs is enough, since a cell looks only at the row above and at its left
		// neighbour; the steps are kept whole for the way back. With "ab" as truth and "b" as
		// read, cell (2, 1) costs 1 with step both and cell (1, 0) holds truth_alone: a is lost, b
		// matches b.
		std::vector<int> costs(width);
		for (std::size_t j = 1; j < width; ++j) {
			costs[j] = static_cast<int>(j);
			steps[j] = Step::read_alone;
		}
		for (std::size_t i = 1; i <= truth.size(); ++i) {
			// The cell above is about to be overwritten, so its old value is saved first: it is
			// the diagonal of the next column.
			int diagonal = std::exchange(costs[0], static_cast<int>(i));
			steps[i * width] = Step::truth_alone;
			for (std::size_t j = 1; j < width; ++j) {
				int cost = diagonal + (is_same_text(truth[i - 1].character, read[j - 1].character) ? 0 : 1);
				Step step = Step::both;
				// Strictly less, so on a tie the two characters stay paired.
				if (costs[j] + 1 < cost) {
					cost = costs[j] + 1;
					step = Step::truth_alone;
				}
				if (costs[j - 1] + 1 < cost) {
					cost = costs[j - 1] + 1;
					step = Step::read_alone;
				}
				diagonal = std::exchange(costs[j], cost);
				steps[i * width + j] = step;
			}
		}
	}

	Step get_step(std::size_t nb_truth, std::size_t nb_read) const { return steps[nb_truth * width + nb_read]; }

private:
	std::size_t width;
	std::vector<Step> steps;
};

std::vector<Pair> align(const std::vector<TrueCharacter>& truth, const std::vector<ReadCharacter>& read)
{
	const EditTable table(truth, read);
	std::vector<Pair> pairs;
	// Ends at (0, 0), whose step is not looked at. Along the first row and column the stored steps
	// take from the one text that has characters left, so neither index falls below zero.
	for (std::size_t i = truth.size(), j = read.size(); i > 0 || j > 0;) {
		const Step step = table.get_step(i, j);
		Pair pair;
		if (step != Step::read_alone)
			pair.truth = &truth[--i];
		if (step != Step::truth_alone)
			pair.read = &read[--j];
		pairs.push_back(pair);
	}
	std::reverse(pairs.begin(), pairs.end());
	return pairs;
}

int find_line_at(BasicPoint<double> point, const BookPage& page)
{
	// Stays 0 when no character of the page has ink.
	int line = 0;
	double smallest = INFINITY;
	for (const TrueCharacter& character : page.text) {
		if (!character.ink)
			continue;
		const BasicPoint<double> middle = get_middle(*character.ink);
		const double distance = std::hypot(middle.x - point.x, middle.y - point.y);
		if (distance < smallest) {
			smallest = distance;
			line = character.line;
		}
	}
	return line;
}

// The lines of the result in the order in which they stand on the page
std::vector<ReadCharacter> put_in_order(std::vector<ReadCharacter> read, const BookPage& page)
{
	// The first character of a line read decides for the whole line. The map is complete before
	// the sort, so the comparison inserts nothing, and characters keep their order within the
	// line.
	std::map<int, int> places;
	for (const ReadCharacter& character : read)
		if (!places.contains(character.line))
			places[character.line] = find_line_at(get_middle(character.box), page);
	std::stable_sort(
		read.begin(), read.end(), [&](const ReadCharacter& a, const ReadCharacter& b) { return places[a.line] < places[b.line]; });
	return read;
}

// What was read in the picture goes to the end, as it stands in the truth.
std::vector<ReadCharacter> put_picture_last(std::vector<ReadCharacter> read, const BookPage& page)
{
	if (!page.picture)
		return read;
	// A character belongs to the picture when the middle of its box does, tested as a box without
	// extent.
	const auto picture = std::stable_partition(read.begin(), read.end(), [&](const ReadCharacter& character) {
		const BasicPoint<double> middle = get_middle(character.box);
		return !is_inside(Box{middle.x, middle.y, middle.x, middle.y}, *page.picture);
	});
	std::stable_sort(picture, read.end(), [&](const ReadCharacter& a, const ReadCharacter& b) {
		return find_line_at(get_middle(a.box), page) < find_line_at(get_middle(b.box), page);
	});
	return read;
}

bool is_cell_of(const Box& box, const Box& ink)
{
	constexpr double tolerance = 6.0; // pixels
	return std::abs(box.left - ink.left) <= tolerance && std::abs(box.right - ink.right) <= tolerance &&
		std::abs(box.top - ink.top) <= tolerance && std::abs(box.bottom - ink.bottom) <= tolerance;
}

// Expects a pair that is not right. Width is tested before the cell, so a pair that differs in
// width alone gets that kind even where its box is off.
ErrorKind get_kind(const Pair& pair)
{
	if (!pair.truth)
		return pair.read->character == u' ' ? ErrorKind::added_space : ErrorKind::added;
	if (!pair.read)
		return pair.truth->character == u' ' ? ErrorKind::lost_space : ErrorKind::lost;
	if (is_same_text(pair.truth->character, pair.read->character))
		return ErrorKind::width;
	if (!pair.truth->ink || !is_cell_of(pair.read->box, *pair.truth->ink))
		return ErrorKind::wrong_cell;
	return pair.read->alternates.find(pair.truth->character) == std::u16string::npos ? ErrorKind::unknown : ErrorKind::wrong_choice;
}

ReadingError describe(const Pair& pair)
{
	const Box lost = pair.truth && pair.truth->ink ? *pair.truth->ink : Box{};
	return {get_kind(pair), pair.truth ? pair.truth->character : u'\0', pair.read ? pair.read->character : u'\0',
		pair.read ? pair.read->box : lost};
}

std::vector<ReadingError> list_errors(const std::vector<Pair>& pairs)
{
	std::vector<ReadingError> errors;
	for (const Pair& pair : pairs)
		if (!pair.is_right())
			errors.push_back(describe(pair));
	return errors;
}

}

std::vector<ReadingError> find_errors(const BookPage& page, const ReadPage& read)
{
	const std::vector<ReadCharacter> text = put_picture_last(read.text, page);
	std::vector<ReadingError> errors = list_errors(align(page.text, text));
	const std::vector<ReadCharacter> in_order = put_in_order(text, page);
	std::vector<ReadingError> others = list_errors(align(page.text, in_order));
	if (others.size() >= errors.size())
		return errors;
	// The errors that sorting removed are counted as errors of order, so the total stays that of
	// the text as read: 12 errors as read and 5 when sorted give these 5 and 7 of order.
	others.resize(errors.size(), {.kind = ErrorKind::order});
	return others;
}

}
