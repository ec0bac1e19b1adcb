#include "letter_boxes.hpp"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>
#include <span>
#include <string_view>

namespace {

// Of the average letter's
double get_usual_width(char character)
{
	constexpr std::string_view narrow = "!'(),.:;I[]ijl{}";
	constexpr std::string_view small = "\"-/Jcfrstz";
	constexpr std::string_view wide = "%@MWmw";
	if (narrow.find(character) != std::string_view::npos)
		return 0.5;
	if (small.find(character) != std::string_view::npos)
		return 0.7;
	return wide.find(character) != std::string_view::npos ? 1.5 : 1.0;
}

common::PixelBox unite(std::span<const common::PixelBox> boxes)
{
	common::PixelBox box = boxes.front();
	for (const common::PixelBox& other : boxes.subspan(1))
		box = united(box, other);
	return box;
}

// Letters that touch are one piece of ink, broken ones are several.
struct Step
{
	std::size_t nb_letters = 1;
	std::size_t nb_pieces = 1;
};

constexpr std::size_t most_letters = 12;
constexpr std::size_t most_pieces = 4;

// The cheapest way through both, letters and ink
class Alignment
{
public:
	Alignment(std::vector<PlacedLetter>& its_letters, const std::vector<common::PixelBox>& its_ink) :
		letters(its_letters), ink(its_ink), ends((letters.size() + 1) * (ink.size() + 1))
	{
		double usual_width = 0;
		for (const PlacedLetter& letter : letters)
			usual_width += get_usual_width(letter.character);
		for (const common::PixelBox& piece : ink)
			letter_width += piece.width() / usual_width;
	}

	bool find()
	{
		get_end(0, 0).cost = 0;
		for (std::size_t letter = 0; letter < letters.size(); ++letter) {
			for (std::size_t piece = 0; piece < ink.size(); ++piece) {
				if (get_end(letter, piece).cost == unreachable)
					continue;
				for (std::size_t n = 1; n <= std::min(most_letters, letters.size() - letter); ++n)
					try_step(letter, piece, {.nb_letters = n, .nb_pieces = 1});
				for (std::size_t n = 2; n <= std::min(most_pieces, ink.size() - piece); ++n)
					try_step(letter, piece, {.nb_letters = 1, .nb_pieces = n});
			}
		}
		return get_end(letters.size(), ink.size()).cost != unreachable;
	}

	void move_letters() const
	{
		std::size_t letter = letters.size();
		std::size_t piece = ink.size();
		while (letter > 0) {
			const Step step = ends[letter * (ink.size() + 1) + piece].step;
			letter -= step.nb_letters;
			piece -= step.nb_pieces;
			share(unite(std::span(ink).subspan(piece, step.nb_pieces)), std::span(letters).subspan(letter, step.nb_letters));
		}
	}

private:
	static constexpr double unreachable = std::numeric_limits<double>::infinity();

	struct End
	{
		double cost = unreachable;
		Step step{}; // that leads here
	};

	End& get_end(std::size_t letter, std::size_t piece) { return ends[letter * (ink.size() + 1) + piece]; }

	void try_step(std::size_t letter, std::size_t piece, Step step)
	{
		const double cost = get_end(letter, piece).cost + get_cost(letter, piece, step);
		End& end = get_end(letter + step.nb_letters, piece + step.nb_pieces);
		if (cost < end.cost)
			end = {.cost = cost, .step = step};
	}

	double get_cost(std::size_t letter, std::size_t piece, Step step) const
	{
		const common::PixelBox black = unite(std::span(ink).subspan(piece, step.nb_pieces));
		const PlacedLetter& first = letters[letter];
		const PlacedLetter& last = letters[letter + step.nb_letters - 1];
		double width = 0;
		for (std::size_t i = 0; i < step.nb_letters; ++i)
			width += letter_width * get_usual_width(letters[letter + i].character);
		const double distance = std::abs(first.box.left + last.box.right - black.left - black.right) / 2.0;
		const double penalty = step.nb_letters == step.nb_pieces ? 0 : 0.3 * letter_width;
		return std::abs(width - black.width()) + 0.1 * distance + penalty;
	}

	static void share(const common::PixelBox& black, std::span<PlacedLetter> sharers)
	{
		double usual_width = 0;
		for (const PlacedLetter& letter : sharers)
			usual_width += get_usual_width(letter.character);
		double end = 0;
		std::int32_t left = black.left;
		for (PlacedLetter& letter : sharers) {
			end += get_usual_width(letter.character);
			const auto place = static_cast<std::int32_t>(std::lround(black.width() * end / usual_width));
			const std::int32_t right = std::max(black.left + place, left + 1);
			letter.box = {right, black.bottom, left, black.top};
			left = right;
		}
	}

	std::vector<PlacedLetter>& letters;
	const std::vector<common::PixelBox>& ink;
	double letter_width = 0;
	std::vector<End> ends; // by the letters and by the pieces before it
};

}

void lay_onto_ink(std::vector<PlacedLetter>& letters, const std::vector<common::PixelBox>& ink)
{
	Alignment alignment(letters, ink);
	if (alignment.find())
		alignment.move_letters();
}
