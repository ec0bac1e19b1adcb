#pragma once

#include "recognition/dictionaries/same_proba.hpp"

#include <string_view>
#include <vector>

namespace sample {

// All characters with the same shape, this one included; empty when there is no other. The size of a glyph is no part of it.
std::u16string_view find_look_alikes(char16_t character);

// Of the characters that a dictionary holds. The fullwidth forms of ASCII signs are reported too, though it holds none.
ocr::SameProba make_look_alike_table(const std::vector<ocr::RotatableChar>& dictionary);

}
