#pragma once

#include <array>
#include <cstddef>

namespace lexicon {

// The small and the capital form of the characters U+0000 to U+05FF; a character without one stands for itself.
constexpr std::size_t case_table_size = 0x600;
extern const std::array<char16_t, case_table_size> lower_case;
extern const std::array<char16_t, case_table_size> upper_case;

}
