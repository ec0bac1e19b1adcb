#pragma once

#include "recognition/features/gabor_block_constants.hpp"
#include "recognition/features/normalised_glyph.hpp"

#include <array>
#include <cstdint>

namespace ocr {

// The white pixels of a normalised glyph, a word for each row; the first column is the lowest bit.
using WhitePixels = std::array<std::uint64_t, common::Image64_64::side>;

WhitePixels find_white_pixels(const common::Image64_64& thresholded_glyph);

// Adds what the white pixels of a window, 33 x 33 from column min_x and row min_y on, weigh in each filter.
// The window may reach past the glyph, where nothing is white, but not lie beside it.
void gabor_block_responses(const WhitePixels& glyph, GaborResponses<std::int32_t>& responses, std::int32_t min_x, std::int32_t min_y);

}
