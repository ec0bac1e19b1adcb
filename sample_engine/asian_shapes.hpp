#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace sample {

// For each language shapes.dic, the dictionary of our own library for single Asian characters. It is made again when the fonts or the
// shapes have changed.
void make_asian_shapes(const std::filesystem::path& data, const std::vector<std::string>& fonts_left_out);

}
