#pragma once

#include "recognition/features/gabor_extractor.hpp"

#include <cstdint>
#include <vector>

namespace common {

class Function
{
public:
	virtual ~Function() = default;
	virtual double value(const std::vector<double>& x) const = 0;
	virtual std::vector<double> gradient(const std::vector<double>& x) const = 0;
};

struct MinimizerSettings
{
	std::int32_t max_iterations = 2000;
	std::int32_t max_halvings = 35;        // of the step along one line
	double tolerance_percent = 0.01;       // of the largest coordinate: what moves less has come to rest
	double line_tolerance_percent = 0.001; // the same along one line
	double bound = 100000.0;               // the search ends when a coordinate is farther from 0
};

// Goes down by conjugate gradients, from the start on. Throws when it doesn't come to rest.
std::vector<double> minimize_function(const MinimizerSettings& settings, const Function& function, const std::vector<double>& start);

}

namespace ocr {

// A grey image that the filters answer to with these features.
common::BasicImage rebuild_gabor_image(const std::vector<PlacedGaborKernel>& filters, const std::vector<double>& features);

}
