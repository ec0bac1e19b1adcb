#pragma once

#include "asian_ocr/asian_ocr.h"

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

namespace test_support {

struct CloseHandle
{
	void operator()(EngineHandle* engine) const { asian_close(engine); }
	void operator()(ResultHandle* result) const { asian_delete_ocr_result(result); }
	void operator()(RessourcesManagerHandle* ressources) const { asian_delete_ressources_manager(ressources); }
};
using Engine = std::unique_ptr<EngineHandle, CloseHandle>;
using Result = std::unique_ptr<ResultHandle, CloseHandle>;
using RessourcesManager = std::unique_ptr<RessourcesManagerHandle, CloseHandle>;

// Opens an engine file as a host does. When that fails, the last error of the engine tells why.
inline Engine open_engine(
	const std::string& file, const std::vector<std::string>& search_path, RessourcesManagerHandle* ressources = nullptr)
{
	std::vector<const char*> folders(search_path.size());
	std::transform(search_path.begin(), search_path.end(), folders.begin(), [](const std::string& folder) { return folder.c_str(); });
	EngineHandle* engine = nullptr;
	asian_create_engine(&engine, file.c_str(), folders.data(), folders.data() + folders.size(), true, ressources);
	return Engine(engine);
}

}
