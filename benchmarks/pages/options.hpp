#pragma once

#include "benchmarks/pages/book_page.hpp"
#include "benchmarks/pages/report.hpp"

#include <filesystem>
#include <string>
#include <vector>

namespace pages {

struct Options
{
	std::vector<sample::Language> languages;
	std::vector<Condition> conditions;
	std::vector<sample::TextFlow> flows;
	std::vector<Trouble> troubles;
	std::vector<sample::Font> fonts; // a language without one of these has its fonts to test with
	PageStyle style{};               // of all pages, but for what is listed above
	bool has_layouts = false;        // pages in columns and with tables, which take but their language and condition from here
	unsigned nb_pages = 8;
	unsigned first_page = 0;
	unsigned nb_threads = 0;
	std::size_t nb_errors = 12;
	std::filesystem::path data = ASIAN_OCR_DATA;
	std::filesystem::path texts; // those of the data when empty
	std::filesystem::path pictures;
	Figures limits; // none: nothing is compared
	bool measures_speed = false;
};

Options parse_options(const std::vector<std::string>& arguments); // throws what is wrong with them
std::string describe_options();

}
