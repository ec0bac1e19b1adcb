#pragma once

#include "benchmarks/pages/book_page.hpp"
#include "foundation/image/basic_image.hpp"
#include "foundation/image/box.hpp"
#include "tests/support/host.hpp"

#include <filesystem>
#include <string>
#include <vector>

namespace pages {

struct ReadCharacter
{
	char16_t character = 0;
	int line = 0;
	common::Box box;           // of a space: that of the word after it
	std::u16string alternates; // other readings of the place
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
	ReadPage read(const common::BasicImage& image, Spaces spaces) const;

private:
	explicit PageReader(test_support::Engine opened) : engine(std::move(opened)) {}

	test_support::Engine engine;
};

}
