#pragma once

#include "search/models/bigrams.hpp"

#include <filesystem>
#include <string>
#include <vector>

namespace sample {

// bigrams.xml and bigrams.bin of each language, and texts/LANGUAGE.txt: paragraphs that were not counted, one a line.
void make_bigram_tables(const std::filesystem::path& data);

ocr::Bigrams count_bigrams(const std::vector<std::u16string>& paragraphs, bool skip_spaces);

}
