#include "sample_engine/clustered_dictionary.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>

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

// Each model in a row, in units in which all features vary as much around their models.
ocr::DenseMatrix find_means(const ocr::AccurateModels& models, const std::vector<double>& weights)
{
	ocr::DenseMatrix means(models.size(), weights.size());
	for (std::size_t model = 0; model < models.size(); ++model)
		for (std::size_t i = 0; i < weights.size(); ++i)
			means.at(model, i) = 4.0 * models[model].average_bytes[i] * weights[i];
	return means;
}

std::vector<double> find_weights(const ocr::AccurateModels& models)
{
	constexpr double aspect_divisor = 3.3; // a font may be narrow: its first feature tells less about a glyph than the models say
	const std::vector<std::uint8_t>& bytes = models.front().sqrt_inverse_covariance_matrix_diag_bytes;
	std::vector<double> weights(bytes.begin(), bytes.end());
	weights.front() /= aspect_divisor;
	return weights;
}

std::vector<double> find_center(const ocr::DenseMatrix& means)
{
	std::vector<double> center =
		ocr::multiply_vector_by_matrix(std::vector<double>(means.rows, 1.0 / static_cast<double>(means.rows)), means);
	return center;
}

ocr::DenseMatrix find_covariance(const ocr::DenseMatrix& means, const std::vector<double>& center)
{
	ocr::DenseMatrix covariance(means.columns, means.columns);
	std::vector<double> difference(means.columns);
	for (std::size_t model = 0; model < means.rows; ++model) {
		for (std::size_t i = 0; i < means.columns; ++i)
			difference[i] = means.at(model, i) - center[i];
		for (std::size_t i = 0; i < means.columns; ++i)
			for (std::size_t j = 0; j < means.columns; ++j)
				covariance.at(i, j) += difference[i] * difference[j];
	}
	for (double& entry : covariance.data)
		entry /= static_cast<double>(means.rows);
	return covariance;
}

void make_orthonormal(ocr::DenseMatrix& directions)
{
	const auto row = [&](std::size_t i) { return directions.data.begin() + static_cast<std::ptrdiff_t>(i * directions.columns); };
	const auto dot_product = [&](std::size_t i, std::size_t j) { return std::inner_product(row(i), row(i + 1), row(j), 0.0); };
	for (std::size_t i = 0; i < directions.rows; ++i) {
		for (std::size_t j = 0; j < i; ++j) {
			const double shared = dot_product(i, j);
			std::transform(row(i), row(i + 1), row(j), row(i), [&](double a, double b) { return a - shared * b; });
		}
		const double length = std::sqrt(dot_product(i, i));
		std::transform(row(i), row(i + 1), row(i), [&](double a) { return a / length; });
	}
}

// The principal components, a row for each, the largest first. What is multiplied by the covariance turns towards them.
ocr::DenseMatrix find_principal_directions(const ocr::DenseMatrix& covariance)
{
	constexpr int nb_rounds = 40;
	ocr::DenseMatrix directions(nb_components, covariance.columns);
	for (std::size_t i = 0; i < nb_components; ++i)
		directions.at(i, i * covariance.columns / nb_components) = 1.0;
	for (int round = 0; round < nb_rounds; ++round) {
		directions = ocr::multiply_by_transpose(directions, covariance); // which is symmetric
		make_orthonormal(directions);
	}
	return directions;
}

// So large that most values of the first component, which varies most, lie between 0 and the largest.
double find_scale(const ocr::DenseMatrix& directions, const ocr::DenseMatrix& covariance)
{
	constexpr double nb_deviations = 6.5;
	const ocr::DenseMatrix variances = ocr::multiply_by_transpose(ocr::multiply_by_transpose(directions, covariance), directions);
	return largest_value / (nb_deviations * std::sqrt(variances.at(0, 0)));
}

void set_projection(ocr::FeatureTreeWithClustering& tree, const ocr::AccurateModels& models)
{
	const std::vector<double> weights = find_weights(models);
	const ocr::DenseMatrix means = find_means(models, weights);
	const std::vector<double> center = find_center(means);
	const ocr::DenseMatrix covariance = find_covariance(means, center);
	const ocr::DenseMatrix directions = find_principal_directions(covariance);
	const double scale = find_scale(directions, covariance);
	const auto to_fixed_point = [&](double value) { return static_cast<std::int32_t>(std::lround(value * tree.get_fixed_point_scale())); };

	tree.pca_transform = ocr::DenseMatrix(weights.size(), nb_components);
	for (std::size_t component = 0; component < nb_components; ++component) {
		double recenter = largest_value / 2.0;
		std::vector<std::int32_t>& row = tree.trans_pca_transform_stl.emplace_back();
		for (std::size_t i = 0; i < weights.size(); ++i) {
			const double factor = scale * directions.at(component, i) * weights[i];
			tree.pca_transform.at(i, component) = factor;
			row.push_back(to_fixed_point(factor));
			recenter -= scale * directions.at(component, i) * center[i];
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
			average += code_width * code_width * nb_apart * nb_apart + code_width * code_width / 6;
		}
		comparator.cache_min.push_back(min);
		comparator.cache_max.push_back(max);
		comparator.cache_average.push_back(average);
	}
	return comparator;
}

ocr::FeatureCluster make_cluster(const ocr::FeatureTreeWithClustering& tree, const ocr::OptimizedSingleCharacterProperties& model)
{
	std::vector<std::int32_t> features(model.average_bytes.begin(), model.average_bytes.end());
	for (std::int32_t& feature : features)
		feature *= 4;
	std::vector<std::int32_t> components = ocr::multiply_int_rows(tree.trans_pca_transform_stl, features);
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

ocr::FeatureTreeWithClustering make_clustered_dictionary(const ocr::FeatureTree& dictionary)
{
	const ocr::AccurateModels& models = *dictionary.all_accurate_elems;
	ocr::FeatureTreeWithClustering tree;
	tree.comparator = make_comparator();
	set_projection(tree, models);
	std::transform(models.begin(), models.end(), std::back_inserter(tree.all_clusters),
		[&](const ocr::OptimizedSingleCharacterProperties& model) { return make_cluster(tree, model); });
	return tree;
}

}
