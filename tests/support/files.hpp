#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

namespace test_support {

// A new folder that goes with the object.
class TemporaryFolder
{
public:
	TemporaryFolder()
	{
		std::string name = std::filesystem::temp_directory_path() / "test_XXXXXX";
		path = mkdtemp(name.data());
	}
	TemporaryFolder(const TemporaryFolder&) = delete;
	TemporaryFolder& operator=(const TemporaryFolder&) = delete;
	~TemporaryFolder() { std::filesystem::remove_all(path); }

	std::filesystem::path path;
};

inline std::string read_file(const std::filesystem::path& path)
{
	std::ifstream file(path, std::ios::binary);
	return {std::istreambuf_iterator<char>(file), {}};
}

inline void write_file(const std::filesystem::path& path, std::string_view content)
{
	std::filesystem::remove(path); // some file systems wait for the disk when a file is replaced
	std::ofstream(path, std::ios::binary) << content;
}

}
