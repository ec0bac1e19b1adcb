#include "sample_engine/projection.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace sample {

namespace {

// The lower triangle that gives the covariance when it is multiplied by its own transpose
ocr::DenseMatrix find_root(const ocr::DenseMatrix& covariance)
{
	ocr::DenseMatrix root(covariance.rows, covariance.rows);
	for (std::size_t i = 0; i < root.rows; ++i)
		for (std::size_t j = 0; j <= i; ++j) {
			double rest = covariance.at(i, j);
			for (std::size_t k = 0; k < j; ++k)
				rest -= root.at(i, k) * root.at(j, k);
			root.at(i, j) = i == j ? std::sqrt(rest) : rest / root.at(j, j);
		}
	return root;
}

ocr::DenseMatrix invert_lower_triangle(const ocr::DenseMatrix& triangle)
{
	ocr::DenseMatrix inverse(triangle.rows, triangle.rows);
	for (std::size_t i = 0; i < inverse.rows; ++i) {
		inverse.at(i, i) = 1.0;
		for (std::size_t j = 0; j < i; ++j)
			for (std::size_t k = 0; k <= j; ++k)
				inverse.at(i, k) -= triangle.at(i, j) * inverse.at(j, k);
		for (std::size_t k = 0; k <= i; ++k)
			inverse.at(i, k) /= triangle.at(i, i);
	}
	return inverse;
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

// The principal components, the largest first. What is multiplied by the covariance turns towards them.
ocr::DenseMatrix find_principal_directions(const ocr::DenseMatrix& covariance, std::size_t nb_directions)
{
	constexpr int nb_rounds = 40;
	ocr::DenseMatrix directions(nb_directions, covariance.columns);
	for (std::size_t i = 0; i < nb_directions; ++i)
		directions.at(i, i * covariance.columns / nb_directions) = 1.0;
	for (int round = 0; round < nb_rounds; ++round) {
		directions = ocr::multiply_by_transpose(directions, covariance); // which is symmetric
		make_orthonormal(directions);
	}
	return directions;
}

// The covariance after a projection
ocr::DenseMatrix project(const ocr::DenseMatrix& projection, const ocr::DenseMatrix& covariance)
{
	return ocr::multiply_by_transpose(ocr::multiply_by_transpose(projection, covariance), projection);
}

}

void Covariance::add(const std::vector<double>& difference)
{
	for (std::size_t i = 0; i < difference.size(); ++i)
		for (std::size_t j = 0; j < difference.size(); ++j)
			sum.at(i, j) += difference[i] * difference[j];
	++count;
}

ocr::DenseMatrix Covariance::get_mean() const
{
	ocr::DenseMatrix mean = sum;
	for (double& entry : mean.data)
		entry /= static_cast<double>(count);
	return mean;
}

ocr::DenseMatrix find_projection(const ocr::DenseMatrix& covariance_of_models, const ocr::DenseMatrix& covariance_of_samples,
	std::size_t nb_directions, double deviation)
{
	const ocr::DenseMatrix whitening = invert_lower_triangle(find_root(covariance_of_samples));
	const ocr::DenseMatrix covariance = project(whitening, covariance_of_models);
	const ocr::DenseMatrix directions = find_principal_directions(covariance, nb_directions);
	ocr::DenseMatrix projection = ocr::multiply(directions, whitening);
	const double scale = deviation / std::sqrt(project(directions, covariance).at(0, 0));
	for (double& factor : projection.data)
		factor *= scale;
	return projection;
}

}
