#pragma once

#include "sample_engine/fonts.hpp"
#include "search/models/font_metrics.hpp"

#include <filesystem>
#include <set>

namespace sample {

// font_metrics.xml and font_metrics.bin of each language, for the characters of its bigram table.
void make_font_metrics(const std::filesystem::path& data);

ocr::FontDescription describe_font(const Font& font, const std::set<char16_t>& characters); // those that it has

}
