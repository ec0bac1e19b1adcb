#pragma once

#include "sample_engine/languages.hpp"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace sample {

// The help pages of an office program, out of the archive of Debian. They are unpacked in the folder, not installed.
void download_help_pages(const std::filesystem::path& folder);

// Paragraphs of real text, none of them twice.
struct HelpTexts
{
	std::vector<std::u16string> counted;
	std::vector<std::u16string> kept_out; // to test with, from pages of their own
};

HelpTexts read_help_texts(const Language& language, const std::filesystem::path& folder);
std::vector<std::u16string> find_paragraphs(std::string_view html_page); // in the script of the language

}
