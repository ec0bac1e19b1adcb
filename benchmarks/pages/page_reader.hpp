#pragma once

#include "asian_ocr/asian_ocr.h"
#include "foundation/image/basic_image.hpp"
#include "foundation/image/box.hpp"

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

namespace pages {

struct ReadCharacter
{
	char16_t character = 0;
	int line = 0;
	common::BasicBox<double> box; // of a space: that of the word after it
	std::u16string alternates;    // other readings of the place
};

struct ReadPage
{
	std::vector<ReadCharacter> text;
	double milliseconds = 0.0; // on one core
};

// An engine, driven as a host does it. Each thread needs one of its own.
class PageReader
{
public:
	explicit PageReader(const std::filesystem::path& engine_file);

	PageReader clone() const;
	ReadPage read(const common::BasicImage& image, bool with_spaces) const;

private:
	struct Release
	{
		void operator()(EngineHandle* handle) const { asian_close(handle); }
		void operator()(ResultHandle* handle) const { asian_delete_ocr_result(handle); }
	};
	using Engine = std::unique_ptr<EngineHandle, Release>;

	explicit PageReader(Engine opened) : engine(std::move(opened)) {}
	static void check(int code, EngineHandle* asked);

	Engine engine;
};

}
