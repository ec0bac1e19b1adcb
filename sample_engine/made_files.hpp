#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>

namespace sample {

// Calls `make` unless its files were made from the same `origin` before. That is kept in the file `record` beside them, which is
// written last: what ended half-way is made again.
void make_if_changed(const std::filesystem::path& record, const std::string& origin, const std::function<void()>& make);

void write_file(const std::filesystem::path& path, std::string_view content); // throws when it can't be written

bool run_command(const std::filesystem::path& folder, const std::string& command); // of a shell, in that folder; false when it fails

}
