#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace sample {

// For each language characters.bin, which glyphs are compared with, clusters.bin, which tells fast which of them are worth it,
// and look_alikes.bin. They are made again when the fonts or the way of training have changed.
void make_dictionaries(const std::filesystem::path& data, const std::vector<std::string>& fonts_left_out);

}
