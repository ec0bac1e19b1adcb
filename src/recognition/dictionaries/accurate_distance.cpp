#include "recognition/dictionaries/accurate_distance.hpp"

#include "foundation/util/wide_vectors.hpp"

#include <algorithm>
#include <array>
#include <cstddef>
#include <utility>

namespace ocr {

namespace {

// Models in bytes hold a quarter of each mean.
constexpr std::int32_t byte_unit = 4;

// The squares of (feature - mean) x weight / 64, in arithmetic that wraps around.
template <class Number>
std::uint32_t sum_any_squares(
	const std::vector<std::int32_t>& query, const std::vector<Number>& means, const std::vector<Number>& weights, std::uint32_t unit)
{
	std::uint32_t sum = 0;
	const std::size_t nb_features = std::min(query.size(), means.size());
	for (std::size_t i = 0; i < nb_features; ++i) {
		const std::uint32_t difference = static_cast<std::uint32_t>(query[i]) - static_cast<std::uint32_t>(means[i]) * unit;
		const std::int32_t term = static_cast<std::int32_t>(difference * static_cast<std::uint32_t>(weights[i])) / 64;
		sum += static_cast<std::uint32_t>(term) * static_cast<std::uint32_t>(term);
	}
	return sum;
}

// The same square for features up to 8191: all of it fits into 16 bits, where processors do many at once. The upper half of
// 4 |difference| x 256 weight is |difference| x weight / 64.
inline std::uint32_t square(std::int16_t quadrupled_feature, std::uint8_t mean, std::uint8_t weight)
{
	const auto difference = static_cast<std::int16_t>(quadrupled_feature - static_cast<std::int16_t>(mean * 4 * byte_unit));
	const auto size = static_cast<std::uint16_t>(std::max<std::int16_t>(difference, static_cast<std::int16_t>(-difference)));
	const auto wide_weight = static_cast<std::uint16_t>(weight << 8);
	const auto term = static_cast<std::int16_t>((static_cast<std::uint32_t>(size) * wide_weight) >> 16);
	return static_cast<std::uint32_t>(term * term);
}

constexpr std::size_t block_size = 16;
constexpr std::int32_t max_small_feature = 8191;

// Needs a whole block of features. What is left after the last one is summed in a block that reaches back; the weights of the
// features that it meets again are masked.
WITH_WIDE_VECTORS std::uint32_t sum_small_squares(
	const std::int16_t* query, const std::uint8_t* means, const std::uint8_t* weights, std::size_t nb_features)
{
	static constexpr std::array<std::uint8_t, 2 * block_size> masks = [] {
		std::array<std::uint8_t, 2 * block_size> halves{};
		std::fill(halves.begin() + block_size, halves.end(), 0xFF);
		return halves;
	}();

	const std::size_t nb_in_blocks = nb_features / block_size * block_size;
	std::uint32_t sum = 0;
	for (std::size_t i = 0; i < nb_in_blocks; ++i)
		sum += square(query[i], means[i], weights[i]);

	const std::size_t last_block = nb_features - block_size;
	const std::uint8_t* mask = masks.data() + (nb_features - nb_in_blocks);
	for (std::size_t i = 0; i < block_size; ++i)
		sum += square(query[last_block + i], means[last_block + i], weights[last_block + i] & mask[i]);
	return sum;
}

}

AccurateDistance::AccurateDistance(const FeatureTree& tree, std::vector<std::int32_t> its_query, std::optional<std::int32_t> nb_features) :
	query(std::move(its_query)), recentring(tree.accurate_dist_recenter_coef)
{
	if (nb_features)
		query.resize(std::min(query.size(), static_cast<std::size_t>(std::max(*nb_features, 0))));
	if (std::all_of(query.begin(), query.end(), [](std::int32_t feature) { return feature >= 0 && feature <= max_small_feature; }))
		for (const std::int32_t feature : query)
			quadrupled_query.push_back(static_cast<std::int16_t>(4 * feature));
}

double AccurateDistance::operator()(const OptimizedSingleCharacterProperties& model) const
{
	const double distance = static_cast<std::int32_t>(sum_of_squares(model)) * 256.0;
	return std::max(1.0, distance + model.normal_distribution_coef - recentring);
}

std::uint32_t AccurateDistance::sum_of_squares(const OptimizedSingleCharacterProperties& model) const
{
	const std::vector<std::uint8_t>& means = model.average_bytes;
	const std::vector<std::uint8_t>& weights = model.sqrt_inverse_covariance_matrix_diag_bytes;
	if (means.empty())
		return sum_any_squares(query, model.average, model.sqrt_inverse_covariance_matrix_diag, 1);
	const std::size_t nb_features = std::min(quadrupled_query.size(), means.size());
	if (nb_features < block_size)
		return sum_any_squares(query, means, weights, byte_unit);
	return sum_small_squares(quadrupled_query.data(), means.data(), weights.data(), nb_features);
}

}
