#pragma once

#include <filesystem>

namespace sample {

// For each language latin.ocr, what our own library for lines of Latin text knows of letters, and the lexicons that turn its word lists
// on and off, eng.qlex and nop.qlex.
void make_latin_files(const std::filesystem::path& data);

}
