#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace common {
class Archive;
}

namespace ocr {

struct DenseVector
{
	std::vector<double> data;
};

struct DenseMatrix
{
	DenseMatrix() = default;
	DenseMatrix(std::size_t nb_rows, std::size_t nb_columns) : rows(nb_rows), columns(nb_columns), data(nb_rows * nb_columns) {}

	double& at(std::size_t row, std::size_t column) { return data[row * columns + column]; }
	double at(std::size_t row, std::size_t column) const { return data[row * columns + column]; }

	std::size_t rows = 0;
	std::size_t columns = 0;
	std::vector<double> data; // row by row
};

// Their operands must fit: nothing is checked.
DenseMatrix multiply(const DenseMatrix& a, const DenseMatrix& b);
DenseMatrix multiply_by_transpose(const DenseMatrix& a, const DenseMatrix& b);
std::vector<double> multiply_vector_by_matrix(const std::vector<double>& x, const DenseMatrix& b);
double column_dot_product(const DenseMatrix& a, std::size_t column_of_a, const DenseMatrix& b, std::size_t column_of_b);

// Whether n m n = n, m n m = m and n m is symmetric, each with an error below `tolerance` in every row.
bool is_pseudo_inverse(const DenseMatrix& n, const DenseMatrix& m, double tolerance);

// In arithmetic that wraps around, over the shorter length where two don't fit.
using IntRows = std::vector<std::vector<std::int32_t>>;
std::vector<std::int32_t> multiply_int_rows(const IntRows& rows, const std::vector<std::int32_t>& x);
void add_int_vector(std::vector<std::int32_t>& y, const std::vector<std::int32_t>& added);

void fields(common::Archive& archive, DenseVector& vector);
void fields(common::Archive& archive, DenseMatrix& matrix);

}
