#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace common {

// The characters of all codes with one high byte, from the first low byte that has one; U+0000 fills gaps.
struct CodePageRow
{
	std::uint8_t high_byte;
	std::uint8_t first_low_byte;
	std::u16string_view characters;
};

// In ascending order.
extern const std::span<const CodePageRow> jis_x_0208;
extern const std::span<const CodePageRow> code_page_932;
extern const std::span<const CodePageRow> code_page_936;
extern const std::span<const CodePageRow> code_page_949;
extern const std::span<const CodePageRow> code_page_950;
extern const std::span<const CodePageRow> code_page_1256; // a single row

struct CharVariants
{
	char16_t character;
	char16_t variants[11]; // ends with 0
};

extern const std::span<const CharVariants> char_variants; // in ascending order

}
