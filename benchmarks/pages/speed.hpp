#pragma once

#include "benchmarks/pages/book_page.hpp"
#include "benchmarks/pages/page_reader.hpp"

namespace pages {

// Prints the memory of the engine and of a clone, the time by the length of the page, and how many pages a second one thread and
// several read. Only a quiet machine tells the truth about pages a second.
void measure_speed(const PageReader& reader, const BookPrinter& printer, const PageStyle& style, unsigned nb_threads);

}
