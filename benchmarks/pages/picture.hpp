#pragma once

#include "benchmarks/pages/comparison.hpp"

#include <filesystem>

namespace pages {

// The page with the box of each character, and beside it what was read there. Errors are red, what was lost is blue.
void draw_picture(const std::filesystem::path& path, const BookPage& page, const PageStyle& style, const ReadPage& read,
	const std::vector<ReadingError>& errors);

}
