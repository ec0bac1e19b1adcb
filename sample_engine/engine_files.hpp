#pragma once

#include <filesystem>

namespace sample {

// For each language recognizer.bin, an engine that reads an image as one character, and engine.bin, which reads pages.
void make_engine_files(const std::filesystem::path& data);

}
