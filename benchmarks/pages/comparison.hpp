#pragma once

#include "benchmarks/pages/book_page.hpp"
#include "benchmarks/pages/page_reader.hpp"

#include <vector>

namespace pages {

enum class ErrorKind
{
	unknown,      // the character is not among the readings of its cell
	wrong_choice, // it is, but another reading was preferred
	wrong_cell,   // the cell holds more or less than the character
	lost,
	added,
	lost_space,
	added_space,
	order, // of the lines
	width  // half in place of full or the reverse; no error, for the models decide it by the text around
};

struct ReadingError
{
	ErrorKind kind;
	char16_t truth = 0; // 0 for an added character
	char16_t read = 0;  // 0 for a lost character
	common::Box box{};
};

// The fewest changes that make the text that was read into the true one, and what each of them mends.
std::vector<ReadingError> find_errors(const BookPage& page, const ReadPage& read);

}
