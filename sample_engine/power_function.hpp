#pragma once

#include <filesystem>

namespace sample {

// fast_invert_x_power_y.bin of each language: how the segmentor weighs the area of a cluster.
void make_power_function(const std::filesystem::path& data);

}
