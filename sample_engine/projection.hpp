#pragma once

#include "recognition/features/dense_matrix.hpp"

#include <cstddef>
#include <vector>

namespace sample {

// Sums up how vectors vary around a center.
class Covariance
{
public:
	explicit Covariance(std::size_t size) : sum(size, size) {}

	void add(const std::vector<double>& difference);
	ocr::DenseMatrix get_mean() const;

private:
	ocr::DenseMatrix sum;
	std::size_t count = 0;
};

// Leads to the directions, a row for each, in which models differ most for what samples of one model vary there. In the first
// one the models deviate by `deviation`, in all of them the samples vary alike.
ocr::DenseMatrix find_projection(const ocr::DenseMatrix& covariance_of_models, const ocr::DenseMatrix& covariance_of_samples,
	std::size_t nb_directions, double deviation);

}
