#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace sample {

// ko/korean_words.bin, out of a spelling dictionary of Debian.
void make_korean_words(const std::filesystem::path& data);

// Each once and made of syllables alone. The dictionary spells its words with single letters.
std::vector<std::u16string> read_korean_words(std::string_view dictionary);

// Of the web, also names of people and words with their endings, which the dictionary lacks. They are unpacked into a folder of their own.
std::vector<std::u16string> read_frequent_korean_words(const std::filesystem::path& unpacked);

}
