#include "sample_engine/clustered_dictionary.hpp"

#include "sample_engine/projection.hpp"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace sample {

namespace {

constexpr std::size_t nb_components = 40;

// Key words hold four codes, each in 4 bits. Those of clusters are stored with half of a field's values added, so that a
// query's codes can be subtracted all at once.
constexpr std::int32_t nb_bits_per_code = 3;
constexpr std::int32_t nb_bits_per_field = nb_bits_per_code + 1;
constexpr std::int32_t nb_codes = 1 << nb_bits_per_code;
constexpr std::int32_t bucket_size = 16;
constexpr std::int32_t largest_value = 255;
constexpr std::int32_t code_width = (largest_value + 1) / nb_codes;

std::vector<std::int32_t> find_features(const ocr::OptimizedSingleCharacterProperties& model)
{
	std::vector<std::int32_t> features;
	for (const std::int32_t quarter : model.average_bytes)
		features.push_back(4 * quarter);
	return features;
}

std::vector<double> find_center(const ocr::AccurateModels& models)
{
	std::vector<double> center(nb_features);
	for (const ocr::OptimizedSingleCharacterProperties& model : models)
		for (std::size_t i = 0; i < nb_features; ++i)
			center[i] += 4.0 * model.average_bytes[i] / static_cast<double>(models.size());
	return center;
}

ocr::DenseMatrix find_covariance_of_models(const ocr::AccurateModels& models, const std::vector<double>& center)
{
	Covariance covariance(nb_features);
	std::vector<double> difference(nb_features);
	for (const ocr::OptimizedSingleCharacterProperties& model : models) {
		for (std::size_t i = 0; i < nb_features; ++i)
			difference[i] = 4.0 * model.average_bytes[i] - center[i];
		covariance.add(difference);
	}
	return covariance.get_mean();
}

// Around their models. A part of the samples tells enough.
ocr::DenseMatrix find_covariance_of_samples(const std::vector<CharacterSamples>& characters, const ocr::AccurateModels& models)
{
	constexpr std::size_t step = 40;
	constexpr double share_of_unseen = 0.3; // other fonts vary in directions that these samples don't show
	Covariance covariance(nb_features);
	std::vector<double> difference(nb_features);
	for (std::size_t character = 0; character < characters.size(); ++character) {
		const std::vector<Features>& samples = characters[character].samples;
		for (std::size_t sample = character % step; sample < samples.size(); sample += step) {
			for (std::size_t i = 0; i < nb_features; ++i)
				difference[i] = 4.0 * (samples[sample][i] - models[character].average_bytes[i]);
			covariance.add(difference);
		}
	}

	ocr::DenseMatrix mean = covariance.get_mean();
	double sum_of_variances = 0.0;
	for (std::size_t i = 0; i < nb_features; ++i)
		sum_of_variances += mean.at(i, i);
	for (std::size_t i = 0; i < nb_features; ++i)
		mean.at(i, i) += share_of_unseen * sum_of_variances / nb_features;
	return mean;
}

void set_projection(ocr::FeatureTreeWithClustering& tree, const ocr::DenseMatrix& projection, const std::vector<double>& center)
{
	const auto to_fixed_point = [&](double value) { return static_cast<std::int32_t>(std::lround(value * tree.get_fixed_point_scale())); };
	tree.pca_transform = ocr::DenseMatrix(nb_features, nb_components);
	for (std::size_t component = 0; component < nb_components; ++component) {
		double recenter = largest_value / 2.0;
		std::vector<std::int32_t>& row = tree.trans_pca_transform_stl.emplace_back();
		for (std::size_t i = 0; i < nb_features; ++i) {
			const double factor = projection.at(component, i);
			tree.pca_transform.at(i, component) = factor;
			row.push_back(to_fixed_point(factor));
			recenter -= factor * center[i];
		}
		tree.pca_recenter.data.push_back(recenter);
		tree.pca_recenter_stl.push_back(to_fixed_point(recenter));
	}
}

ocr::ClusterComparator make_comparator()
{
	ocr::ClusterComparator comparator;
	comparator.discretization_factor = 1.0 / code_width;
	comparator.inv_discretization_actor = code_width;
	comparator.max_values.assign(nb_components, largest_value);
	comparator.min_values.assign(nb_components, 0);
	comparator.max_nb_bits_per_dim = nb_bits_per_code;
	comparator.bucket_size = bucket_size;
	constexpr std::int32_t mean_square_within_codes = code_width * code_width / 6; // of the difference of two even spreads
	for (std::int32_t word = 0; word < 1 << bucket_size; ++word) {
		std::int32_t min = 0;
		std::int32_t max = 0;
		std::int32_t average = 0;
		for (std::int32_t bit = 0; bit < bucket_size; bit += nb_bits_per_field) {
			const std::int32_t nb_apart = std::abs((word >> bit) % (2 * nb_codes) - nb_codes);
			const std::int32_t nearest = code_width * std::max(nb_apart - 1, 0);
			const std::int32_t farthest = code_width * (nb_apart + 1);
			min += nearest * nearest;
			max += farthest * farthest;
			average += code_width * code_width * nb_apart * nb_apart + mean_square_within_codes;
		}
		comparator.cache_min.push_back(min);
		comparator.cache_max.push_back(max);
		comparator.cache_average.push_back(average);
	}
	return comparator;
}

ocr::FeatureCluster make_cluster(const ocr::FeatureTreeWithClustering& tree, const ocr::OptimizedSingleCharacterProperties& model)
{
	std::vector<std::int32_t> components = ocr::multiply_int_rows(tree.trans_pca_transform_stl, find_features(model));
	ocr::add_int_vector(components, tree.pca_recenter_stl);

	ocr::FeatureCluster cluster;
	cluster.values = {model.value};
	std::vector<std::int32_t> codes;
	for (const std::int32_t component : components) {
		const std::int32_t value = std::clamp(component / tree.get_fixed_point_scale(), 0, largest_value);
		cluster.average.data.push_back(static_cast<std::uint8_t>(value));
		codes.push_back(value / code_width + nb_codes);
	}
	const std::vector<std::uint32_t> words = tree.comparator.pack(codes);
	cluster.average.cache.assign(words.begin(), words.end());
	return cluster;
}

}

ocr::FeatureTreeWithClustering make_clustered_dictionary(const std::vector<CharacterSamples>& characters, const ocr::AccurateModels& models)
{
	constexpr double nb_deviations = 6.5; // that fit into the range of values
	const std::vector<double> center = find_center(models);
	const ocr::DenseMatrix projection = find_projection(find_covariance_of_models(models, center),
		find_covariance_of_samples(characters, models), nb_components, largest_value / nb_deviations);

	ocr::FeatureTreeWithClustering tree;
	tree.comparator = make_comparator();
	set_projection(tree, projection, center);
	std::transform(models.begin(), models.end(), std::back_inserter(tree.all_clusters),
		[&](const ocr::OptimizedSingleCharacterProperties& model) { return make_cluster(tree, model); });
	return tree;
}

}
