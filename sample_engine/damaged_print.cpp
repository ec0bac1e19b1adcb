#include "sample_engine/damaged_print.hpp"

#include <algorithm>
#include <cmath>

namespace sample {

namespace {

using common::BasicImage;

// Each pixel is mixed out of the three rows around it, which begin at its left neighbour. Those at the edge stay as they are.
template <class Mix>
BasicImage mix_neighbours(const BasicImage& image, Mix mix)
{
	BasicImage mixed = image;
	for (std::int32_t y = 1; y + 1 < image.get_height(); ++y) {
		const std::uint8_t* const above = image.get_row(y - 1);
		const std::uint8_t* const middle = image.get_row(y);
		const std::uint8_t* const below = image.get_row(y + 1);
		std::uint8_t* const row = mixed.get_row(y) + 1;
		for (std::int32_t x = 0; x + 2 < image.get_width(); ++x)
			row[x] = static_cast<std::uint8_t>(mix(above + x, middle + x, below + x));
	}
	return mixed;
}

}

BasicImage blur(const BasicImage& image)
{
	return mix_neighbours(image, [](const std::uint8_t* above, const std::uint8_t* middle, const std::uint8_t* below) {
		const auto add_column = [&](int x) { return above[x] + 2 * middle[x] + below[x]; };
		return (add_column(0) + 2 * add_column(1) + add_column(2) + 8) / 16;
	});
}

BasicImage spread_ink(const BasicImage& image)
{
	return mix_neighbours(image, [](const std::uint8_t* above, const std::uint8_t* middle, const std::uint8_t* below) {
		return std::min({above[1], middle[0], middle[1], middle[2], below[1]});
	});
}

void fade_in_places(BasicImage& image, std::mt19937& random)
{
	constexpr std::int32_t pitch = 6; // about the width of a stroke
	constexpr double share_intact = 0.45;
	constexpr double strength = 170.0; // in grey levels
	const Clouds clouds(image.get_width(), image.get_height(), pitch, random);
	for (std::int32_t y = 0; y < image.get_height(); ++y) {
		std::uint8_t* const row = image.get_row(y);
		for (std::int32_t x = 0; x < image.get_width(); ++x)
			row[x] = static_cast<std::uint8_t>(std::min(row[x] + strength * std::max(clouds.at(x, y) - share_intact, 0.0), 255.0));
	}
}

void add_speck(BasicImage& image, common::BasicPoint<std::int32_t> place, int nb_pixels, std::mt19937& random)
{
	constexpr common::BasicPoint<std::int32_t> directions[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
	constexpr int max_steps = 300;
	constexpr int half_ink = 127;
	for (int step = 0; step < max_steps && nb_pixels > 0; ++step) {
		std::uint8_t& pixel = image.get_row(place.y)[place.x];
		if (pixel > half_ink) {
			pixel = 0;
			--nb_pixels;
		}
		const common::BasicPoint<std::int32_t> direction = directions[random() % std::size(directions)];
		place.x = std::clamp(place.x + direction.x, 0, image.get_width() - 1);
		place.y = std::clamp(place.y + direction.y, 0, image.get_height() - 1);
	}
}

Clouds::Clouds(std::int32_t width, std::int32_t height, std::int32_t its_pitch, std::mt19937& random) :
	pitch(its_pitch), nb_columns(width / pitch + 2), heights(static_cast<std::size_t>(nb_columns) * (height / pitch + 2))
{
	std::uniform_real_distribution<double> any(0.0, 1.0);
	std::generate(heights.begin(), heights.end(), [&] { return any(random); });
}

double Clouds::at(std::int32_t x, std::int32_t y) const
{
	const double* const corner = heights.data() + std::ptrdiff_t{y / pitch} * nb_columns + x / pitch;
	const double to_right = static_cast<double>(x % pitch) / pitch;
	const double down = static_cast<double>(y % pitch) / pitch;
	return std::lerp(std::lerp(corner[0], corner[1], to_right), std::lerp(corner[nb_columns], corner[nb_columns + 1], to_right), down);
}

}
