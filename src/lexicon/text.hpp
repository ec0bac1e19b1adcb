#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Texts of the lexicon library: bytes in UTF-8, of which it knows the characters of 1 to 3 bytes.
namespace lexicon {

// One character; of length 0 when there is none.
struct Character
{
	std::array<char, 3> bytes{};
	std::uint8_t length = 0;

	std::string_view text() const { return {bytes.data(), length}; }
	bool operator==(const Character&) const = default;
};

// The bytes of a character that begins with `lead`; 0 when none of 1 to 3 bytes does.
constexpr int character_length(char lead)
{
	const auto byte = static_cast<unsigned char>(lead);
	if (byte < 0x80)
		return 1;
	if ((byte & 0xE0) == 0xC0)
		return 2;
	return (byte & 0xF0) == 0xE0 ? 3 : 0;
}

// None when the text begins inside a character or ends in its first one.
Character first_character(std::string_view text);

char16_t utf8_decode_char(const Character& character); // 0 for none
Character utf8_encode_char(char16_t character);

// A character of four bytes and every other byte that can't be read give one U+FFFD each.
std::u16string utf8_to_utf16(std::string_view text);

// Digits alone, modulo 2^32; 0 for an empty text. No value for other texts, nor for 2^32 - 1, which means "no number".
std::optional<std::uint32_t> decimal_to_int(std::string_view text);

}
