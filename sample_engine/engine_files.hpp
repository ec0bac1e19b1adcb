#pragma once

#include <filesystem>

namespace sample {

// recognizer.bin of each language: an engine that reads an image as one character.
void make_engine_files(const std::filesystem::path& data);

}
