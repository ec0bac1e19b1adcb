#pragma once

#include "recognition/features/gabor_kernel.hpp"

#include <array>
#include <cstddef>
#include <cstdint>

namespace ocr {

constexpr std::int32_t gabor_window_side = 33;
constexpr std::size_t nb_gabor_filters = 12;

// Real and imaginary part in turn, six angles with the wavelength 22, then six with 11.
template <class Number>
using GaborResponses = std::array<Number, 2 * nb_gabor_filters>;

// The weights of a window's row summed up to a column, which is left out; the last entry holds the whole row.
using GaborRowSums = std::array<GaborResponses<std::int16_t>, gabor_window_side + 1>;
using GaborBlockSums = std::array<GaborRowSums, gabor_window_side>;

constexpr GaborBlockSums make_gabor_block_sums()
{
	// Trained dictionaries rest on these gaps.
	const auto drop_small = [](std::int32_t sum) { return static_cast<std::int16_t>(sum > 30 || sum < -30 ? sum : 0); };

	GaborBlockSums sums{};
	for (std::size_t i = 0; i < nb_gabor_filters; ++i) {
		const GaborFilter filter(8.0, i < 6 ? 22 : 11, static_cast<double>(i % 6) * gabor_pi / 6.0);
		for (std::int32_t row = 0; row < gabor_window_side; ++row) {
			GaborFilter::Weight sum;
			for (std::int32_t column = 0; column < gabor_window_side; ++column) {
				const GaborFilter::Weight weight = filter(column - gabor_window_side / 2, row - gabor_window_side / 2);
				sum.real += weight.real;
				sum.imaginary += weight.imaginary;
				GaborResponses<std::int16_t>& entry = sums[static_cast<std::size_t>(row)][static_cast<std::size_t>(column) + 1];
				entry[2 * i] = drop_small(sum.real);
				entry[2 * i + 1] = drop_small(sum.imaginary);
			}
		}
	}
	return sums;
}

}
