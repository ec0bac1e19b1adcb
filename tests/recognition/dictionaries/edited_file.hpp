#pragma once

#include "serialization/model_file_writer.hpp"
#include "serialization/resource_loader.hpp"
#include "tests/support/error_of.hpp"
#include "tests/support/files.hpp"

#include <fstream>
#include <string>
#include <string_view>

namespace test_support {

// What the loader says to the XML file of a resource after its first `from` has become `to`.
template <class Ressource>
std::string error_after_edit(Ressource& ressource, std::string_view from, std::string_view to)
{
	const TemporaryFolder folder;
	const std::filesystem::path path = folder.path / "edited.xml";
	common::write_ressource_file(path, ressource);
	std::string text = read_file(path);
	text.replace(text.find(from), from.size(), to); // throws when there is none
	std::ofstream(path, std::ios::binary) << text;
	return error_of([&] { common::load_ressource_by_extension<Ressource>(path); });
}

}
