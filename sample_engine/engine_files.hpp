#pragma once

#include <filesystem>

namespace sample {

// For each language recognizer.bin and recognizer_fast.bin, engines that read an image as one character; engine.bin, which reads
// pages; and layout.bin, which reads them too but finds lines by the shape of their ink.
void make_engine_files(const std::filesystem::path& data);

}
