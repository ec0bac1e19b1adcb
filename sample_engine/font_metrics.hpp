#pragma once

#include "sample_engine/fonts.hpp"
#include "search/models/font_metrics.hpp"

#include <filesystem>
#include <set>
#include <string>
#include <vector>

namespace sample {

// font_metrics.xml and font_metrics.bin of each language, for the characters of its dictionary and of its bigram table, which has to
// be there.
void make_font_metrics(const std::filesystem::path& data, const std::vector<std::string>& fonts_left_out);

ocr::FontDescription describe_font(const Font& font, const std::set<char16_t>& characters); // those that it has

}
