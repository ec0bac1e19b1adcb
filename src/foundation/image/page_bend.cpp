#include "foundation/image/page_bend.hpp"

#include "foundation/image/bitonal_row.hpp"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <numeric>

namespace common {

namespace {

constexpr std::int32_t grid_step = 64; // pixels

std::int32_t get_length(const Image& page, bool is_vertical)
{
	return is_vertical ? page.get_height() : page.get_width();
}

// The black pixels in each row of the strips that a page is cut into, or in each column. Strips of large pages are wider, and take some
// rows together.
struct Strips
{
	Strips(const Image& page, bool is_vertical) :
		scale(std::max(1, (get_length(page, is_vertical) + usual_length / 2) / usual_length)),
		nb_rows(get_length(page, !is_vertical) / scale), nb_strips(get_length(page, is_vertical) / (scale * pixels_per_word)),
		counts(static_cast<std::size_t>(nb_rows) * static_cast<std::size_t>(nb_strips))
	{
		if (is_vertical)
			count_in_columns(BitonalRows(page));
		else
			count_in_rows(BitonalRows(page));
	}

	std::int32_t* get_rows(std::int32_t strip) { return counts.data() + std::ptrdiff_t{strip} * nb_rows; }

	std::int32_t scale;
	std::int32_t nb_rows;
	std::int32_t nb_strips;

private:
	static constexpr std::int32_t usual_length = 1100; // of a page, along its lines

	void count_in_rows(const BitonalRows& rows)
	{
		for (std::int32_t word = 0; word < nb_strips * scale; ++word) {
			for (std::int32_t y = 0; y < nb_rows * scale; ++y)
				get_rows(word / scale)[y / scale] += std::popcount(rows.load(word * pixels_per_word, y, pixels_per_word));
		}
	}

	// A part of the rows tells enough, in much less time.
	void count_in_columns(const BitonalRows& rows)
	{
		constexpr std::int32_t row_step = 8;
		const std::int32_t width = nb_rows * scale;
		for (std::int32_t y = 0; y < nb_strips * scale * pixels_per_word; y += row_step) {
			std::int32_t* const columns = get_rows(y / (scale * pixels_per_word));
			for (std::int32_t first = 0; first < width; first += pixels_per_word) {
				const std::uint64_t word = rows.load(first, y, std::min(width - first, pixels_per_word));
				visit_set_pixels(word, first, [&](std::int32_t x) { ++columns[x / scale]; });
			}
		}
	}

	std::vector<std::int32_t> counts;
};

// What the text on both sides of an edge between two strips tells of its lines.
struct Slope
{
	PageBend::Terms terms{};
	double value = 0.0;
	double weight = 0.0;
};

// Both places go from -1 to 1.
PageBend::Terms make_terms(double x, double y)
{
	const double square = x * x;
	const PageBend::Terms terms = {
		1.0, x, 1.5 * square - 0.5, (2.5 * square - 1.5) * x, (4.375 * square - 3.75) * square + 0.375, y, x * y, (1.5 * square - 0.5) * y};
	return terms;
}

double combine(const PageBend::Terms& terms, const PageBend::Terms& factors)
{
	return std::inner_product(terms.begin(), terms.end(), factors.begin(), 0.0);
}

struct Slopes
{
	std::vector<Slope> all{};
	double clarity = 0.0; // how well strips fit together; those across the lines do so by chance
};

Slopes find_slopes(Strips strips)
{
	constexpr std::int32_t max_shift = 14;
	constexpr std::int32_t window = 128; // a few lines of text
	Slopes slopes;
	double sum_of_best = 0.0;
	double sum_of_means = 0.0;
	std::array<std::int32_t, 2 * max_shift + 1> differences{};
	for (std::int32_t strip = 0; strip + 1 < strips.nb_strips; ++strip) {
		for (std::int32_t y = max_shift; y + window + max_shift <= strips.nb_rows; y += window / 2) {
			const std::int32_t* const left = strips.get_rows(strip) + y;
			for (std::int32_t i = 0; i <= 2 * max_shift; ++i) {
				const std::int32_t* const right = strips.get_rows(strip + 1) + y + i - max_shift;
				std::int32_t sum = 0;
				for (std::int32_t row = 0; row < window; ++row)
					sum += (left[row] - right[row]) * (left[row] - right[row]);
				differences[static_cast<std::size_t>(i)] = sum;
			}
			const auto best = std::min_element(differences.begin(), differences.end());
			const double mean = std::accumulate(differences.begin(), differences.end(), 0.0) / differences.size();
			if (best == differences.begin() || best + 1 == differences.end() || mean == 0.0)
				continue;
			sum_of_best += *best;
			sum_of_means += mean;
			slopes.all.push_back({
				.terms = make_terms(2.0 * (strip + 1) / strips.nb_strips - 1.0, (2.0 * y + window) / strips.nb_rows - 1.0),
				.value = static_cast<double>(best - differences.begin() - max_shift) / pixels_per_word,
				.weight = 1.0 - *best / mean,
			});
		}
	}
	slopes.clarity = sum_of_means > 0.0 ? 1.0 - sum_of_best / sum_of_means : 0.0;
	return slopes;
}

// What few slopes tell counts little, and what is far from the others hardly at all.
PageBend::Terms fit(const std::vector<Slope>& slopes)
{
	constexpr std::int32_t nb_rounds = 40;
	constexpr double usual_error = 0.03;
	constexpr double least_sum = 1.0;
	PageBend::Terms factors{};
	for (std::int32_t round = 0; round < nb_rounds; ++round) {
		const double tolerance = usual_error * (1.0 + 10.0 * std::max(0, nb_rounds / 2 - round) / nb_rounds);
		for (std::size_t term = 0; term < factors.size(); ++term) {
			double errors = -least_sum * factors[term];
			double sum = least_sum;
			for (const Slope& slope : slopes) {
				const double error = slope.value - combine(slope.terms, factors);
				const double weight = slope.weight / (1.0 + error * error / (tolerance * tolerance));
				errors += weight * slope.terms[term] * error;
				sum += weight * slope.terms[term] * slope.terms[term];
			}
			factors[term] += errors / sum;
		}
	}
	return factors;
}

}

PageBend::PageBend(std::int32_t page_height, std::int32_t page_width, bool has_columns, const Terms& terms) : is_vertical(has_columns)
{
	const std::int32_t length = is_vertical ? page_height : page_width;
	const std::int32_t thickness = is_vertical ? page_width : page_height;
	nb_places = length / grid_step + 2;
	// From the middle of the page, where everything stays.
	const auto follow = [&](double* line, std::int32_t end, std::int32_t direction) {
		for (std::int32_t place = nb_places / 2; place != end; place += direction) {
			const double along = (place + 0.5 * direction) * grid_step;
			const double slope = combine(make_terms(2.0 * along / length - 1.0, 2.0 * line[place] / thickness - 1.0), terms);
			line[place + direction] = line[place] + direction * grid_step * slope;
		}
	};
	const std::int32_t nb_lines = thickness / grid_step + 2;
	heights.resize(static_cast<std::size_t>(nb_lines) * static_cast<std::size_t>(nb_places));
	for (std::int32_t i = 0; i < nb_lines; ++i) {
		double* const line = heights.data() + std::ptrdiff_t{i} * nb_places;
		line[nb_places / 2] = i * grid_step;
		follow(line, nb_places - 1, 1);
		follow(line, 0, -1);
	}
}

double PageBend::find_height(double along, double across) const
{
	const auto last_line = static_cast<std::int32_t>(heights.size()) / nb_places - 2;
	const std::int32_t place = std::clamp(static_cast<std::int32_t>(along) / grid_step, 0, nb_places - 2);
	const std::int32_t line = std::clamp(static_cast<std::int32_t>(across) / grid_step, 0, last_line);
	const double right = along / grid_step - place;
	const double down = across / grid_step - line;
	const double* const upper = heights.data() + std::ptrdiff_t{line} * nb_places + place;
	const double* const lower = upper + nb_places;
	return (1.0 - down) * std::lerp(upper[0], upper[1], right) + down * std::lerp(lower[0], lower[1], right);
}

PageBend::Point PageBend::find_place(Point straight) const
{
	const auto [x, y] = straight;
	return is_vertical ? Point{find_height(y, x), y} : Point{x, find_height(x, y)};
}

PageBend::Point PageBend::find_straight_place(Point place) const
{
	constexpr int nb_steps = 4; // each brings it several times as near
	Point straight = place;
	for (int step = 0; step < nb_steps; ++step) {
		const Point found = find_place(straight);
		straight = {straight.x + place.x - found.x, straight.y + place.y - found.y};
	}
	return straight;
}

double PageBend::get_depth() const
{
	double sum = 0.0;
	for (auto line = heights.begin(); line != heights.end(); line += nb_places) {
		for (std::int32_t place = 0; place < nb_places; ++place)
			sum += std::pow(line[place] - line[nb_places / 2], 2.0);
	}
	return std::sqrt(sum / static_cast<double>(heights.size()));
}

std::optional<PageBend> find_bend(const Image& page)
{
	constexpr double least_clear_depth = 0.003; // of the length of lines; a few flat ones seem to bend by 0.002
	constexpr double surely_lines = 0.65;       // clarity; the characters of columns are never as level as that
	constexpr double largest_photograph = 1e8;  // in pixels
	if (static_cast<double>(page.get_width()) * page.get_height() > largest_photograph)
		return std::nullopt;
	const Slopes lines = find_slopes(Strips(page, false));
	const Slopes columns = lines.clarity < surely_lines ? find_slopes(Strips(page, true)) : Slopes{};
	const bool is_vertical = columns.clarity > lines.clarity;
	const PageBend::Terms terms = fit(is_vertical ? columns.all : lines.all);
	PageBend::Terms bend = terms;
	bend.front() = 0.0; // that of a page that is just tilted
	const double depth = PageBend(page.get_height(), page.get_width(), is_vertical, bend).get_depth();
	if (depth < least_clear_depth * get_length(page, is_vertical))
		return std::nullopt;
	return PageBend(page.get_height(), page.get_width(), is_vertical, terms);
}

// Whole pixels move, so that characters stay sharp.
BasicImage straighten(const BasicImage& page, const PageBend& bend)
{
	const std::int32_t height = page.get_height();
	const std::int32_t width = page.get_width();
	BasicImage straight(height, width, page.get_type(), page.get_resolution_x(), page.get_resolution_y());
	for (std::int32_t y = 0; y < height; ++y) {
		for (std::int32_t first = 0; first < width; first += grid_step) {
			const PageBend::Point begin = bend.find_place({static_cast<double>(first), static_cast<double>(y)});
			const PageBend::Point end = bend.find_place({static_cast<double>(first + grid_step), static_cast<double>(y)});
			const PageBend::Point step = {(end.x - begin.x) / grid_step, (end.y - begin.y) / grid_step};
			PageBend::Point place = {begin.x + 0.5, begin.y + 0.5};
			for (std::int32_t x = first; x < std::min(first + grid_step, width); ++x) {
				const std::int32_t source_x = std::clamp(static_cast<std::int32_t>(place.x), 0, width - 1);
				const std::int32_t source_y = std::clamp(static_cast<std::int32_t>(place.y), 0, height - 1);
				straight.BasicImage::set_pixel(x, y, page.BasicImage::get_pixel(source_x, source_y));
				place = {place.x + step.x, place.y + step.y};
			}
		}
	}
	return straight;
}

}
