#pragma once

#include <filesystem>

namespace sample {

// For each language recognizer.bin and recognizer_fast.bin, engines that read an image as one character, and engine.bin, which
// reads pages.
void make_engine_files(const std::filesystem::path& data);

}
