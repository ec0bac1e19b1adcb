#include "sample_engine/made_files.hpp"

#include "foundation/util/paths.hpp"
#include "foundation/util/text_error.hpp"

#include <boost/algorithm/string/replace.hpp>

#include <cstdlib>
#include <fstream>
#include <iterator>

namespace sample {

namespace {

std::string read_record(const std::filesystem::path& record)
{
	std::ifstream file(record);
	return {std::istreambuf_iterator<char>(file), {}};
}

}

void make_if_changed(const std::filesystem::path& record, const std::string& origin, const std::function<void()>& make)
{
	if (read_record(record) == origin)
		return;
	std::filesystem::remove(record);
	common::create_directories(record.parent_path());
	make();
	write_file(record, origin);
}

void write_file(const std::filesystem::path& path, std::string_view content)
{
	if (!(std::ofstream(path, std::ios::binary) << content).flush())
		throw common::TextError("could not write " + path.string());
}

bool run_command(const std::filesystem::path& folder, const std::string& command)
{
	const std::string quoted_folder = "'" + boost::replace_all_copy(folder.string(), "'", R"('\'')") + "'";
	return std::system(("cd " + quoted_folder + " && " + command).c_str()) == 0;
}

}
