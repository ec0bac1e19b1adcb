#pragma once

#include <algorithm>
#include <filesystem>
#include <string>
#include <string_view>

namespace ocr_asian {

// "lines.dia" with "_before" is "lines_before.dia".
inline std::filesystem::path add_to_name(const std::filesystem::path& path, std::string_view suffix)
{
	std::string name = path.filename().string();
	name.insert(std::min(name.rfind('.'), name.size()), suffix);
	return path.parent_path() / name;
}

}
