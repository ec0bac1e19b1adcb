#include "sample_engine/power_function.hpp"

#include "foundation/util/paths.hpp"
#include "sample_engine/languages.hpp"
#include "segmentation/asian/fast_power_function.hpp"
#include "serialization/model_file_writer.hpp"

#include <algorithm>
#include <bit>

namespace sample {

namespace {

using common::FastPowerFunction;

// 1 / x, so that the distance of two clusters is the inverse of their density.
FastPowerFunction make_inverse()
{
	FastPowerFunction inverse;
	inverse.y = -1.0;
	inverse.multiplicatorFactor = std::bit_cast<double>(0x3FEF127F00000000); // fast_power(x, 1) is x times this
	inverse.errorPercentageTolerated = 1.0;
	inverse.lastXInFirstArray = 1600; // from here on a step of the second table is at most one per cent
	inverse.maxXForFastComputation = 1 << 20;
	for (int x = 0; x <= inverse.lastXInFirstArray; ++x)
		inverse.firstArray.push_back(1.0 / std::max(x, 1));
	inverse.secondArray.push_back(1.0);
	for (double x = FastPowerFunction::second_step; x <= inverse.maxXForFastComputation; x += FastPowerFunction::second_step)
		inverse.secondArray.push_back(1.0 / x);
	return inverse;
}

}

void make_power_function(const std::filesystem::path& data)
{
	FastPowerFunction inverse = make_inverse();
	for (const Language& language : languages) {
		const std::filesystem::path folder = data / language.folder;
		common::create_directories(folder);
		common::write_ressource_file(folder / "fast_invert_x_power_y.bin", inverse);
	}
}

}
