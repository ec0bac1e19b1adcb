#pragma once

#include "foundation/image/basic_image.hpp"
#include "foundation/image/box.hpp"

#include <cstdint>
#include <random>
#include <vector>

namespace sample {

// What printers, copiers and scanners do to the ink of a grey image. Its outermost pixels should be white.
common::BasicImage blur(const common::BasicImage& image);       // by about half a pixel
common::BasicImage spread_ink(const common::BasicImage& image); // by a pixel
void fade_in_places(common::BasicImage& image, std::mt19937& random);
// Grows from a place on until so many more pixels are black, or it finds no more of them.
void add_speck(common::BasicImage& image, common::BasicPoint<std::int32_t> place, int nb_pixels, std::mt19937& random);

// Hills and valleys from 0 to 1, so many pixels from one to the next
class Clouds
{
public:
	Clouds(std::int32_t width, std::int32_t height, std::int32_t its_pitch, std::mt19937& random);

	double at(std::int32_t x, std::int32_t y) const;

private:
	std::int32_t pitch;
	std::int32_t nb_columns;
	std::vector<double> heights;
};

}
