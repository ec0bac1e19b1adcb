#pragma once

#include "sample_engine/languages.hpp"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace sample {

// Paragraphs of real text, none of them twice: the help pages of an office program.
struct HelpTexts
{
	std::vector<std::u16string> counted;
	std::vector<std::u16string> kept_out; // to test with, from pages of their own
};

// The folder keeps the packages with the pages. Without it they are downloaded from the archive of Debian; nothing is installed.
HelpTexts read_help_texts(const Language& language, const std::filesystem::path& packages);
std::vector<std::u16string> find_paragraphs(std::string_view html_page); // in the script of the language

}
