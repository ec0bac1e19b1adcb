#pragma once

#include "recognition/features/dense_matrix.hpp"

#include <cstdint>
#include <string>
#include <vector>

namespace ocr {

// Holds a projection of features onto their principal components, in two forms.
class PCAMatrixContainer
{
public:
	virtual ~PCAMatrixContainer() = default;

	// A row for each feature, a column for each component; the second is added to the components.
	virtual const DenseMatrix& get_pca_transform() const = 0;
	virtual const DenseVector& get_pca_recenter() const = 0;

	// The same in whole numbers, for features that are: a row for each component. All is `get_fixed_point_scale` times as large.
	virtual const IntRows& get_trans_pca_transform_stl() const = 0;
	virtual const std::vector<std::int32_t>& get_pca_recenter_stl() const = 0;
	virtual std::int32_t get_fixed_point_scale() const = 0;

	virtual std::string get_class_name() const { return "PCAMatrixContainer"; }
};

}
