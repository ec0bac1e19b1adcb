#pragma once

#include <filesystem>

namespace sample {

// For each language characters.bin, which glyphs are compared with, and look_alikes.bin. They are made again when the fonts
// or the way of training have changed.
void make_dictionaries(const std::filesystem::path& data);

}
