#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace lexicon {

// The whole file; nothing when it can't be read. A path is the caller's UTF-8 text.
std::optional<std::string> read_file(const char* path);

// Replaces the file. When that fails, no part of it stays.
[[nodiscard]] bool write_file(const char* path, std::string_view content);

}
