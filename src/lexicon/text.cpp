#include "lexicon/text.hpp"

#include <algorithm>
#include <limits>

namespace lexicon {

namespace {

constexpr char16_t replacement = 0xFFFD;

bool is_continuation(char byte)
{
	return (byte & 0xC0) == 0x80;
}

std::size_t unreadable_length(std::string_view text)
{
	if ((text.front() & 0xF8) != 0xF0)
		return 1;
	std::size_t length = 1;
	while (length < std::min<std::size_t>(text.size(), 4) && is_continuation(text[length]))
		++length;
	return length;
}

}

Character first_character(std::string_view text)
{
	Character character;
	if (text.empty())
		return character;
	const auto length = static_cast<std::size_t>(character_length(text.front()));
	if (length <= text.size()) {
		std::copy_n(text.begin(), length, character.bytes.begin());
		character.length = static_cast<std::uint8_t>(length);
	}
	return character;
}

char16_t utf8_decode_char(const Character& character)
{
	const auto bits = [&](std::size_t index, int mask) { return character.bytes[index] & mask; };
	switch (character.length) {
	case 1:
		return static_cast<char16_t>(bits(0, 0x7F));
	case 2:
		return static_cast<char16_t>(bits(0, 0x1F) << 6 | bits(1, 0x3F));
	case 3:
		return static_cast<char16_t>(bits(0, 0x0F) << 12 | bits(1, 0x3F) << 6 | bits(2, 0x3F));
	default:
		return 0;
	}
}

Character utf8_encode_char(char16_t character)
{
	const auto lead = [&](int mark, int shift) { return static_cast<char>(mark | character >> shift); };
	const auto continuation = [&](int shift) { return static_cast<char>(0x80 | (character >> shift & 0x3F)); };
	if (character < 0x80)
		return {{lead(0, 0)}, 1};
	if (character < 0x800)
		return {{lead(0xC0, 6), continuation(0)}, 2};
	return {{lead(0xE0, 12), continuation(6), continuation(0)}, 3};
}

std::u16string utf8_to_utf16(std::string_view text)
{
	std::u16string units;
	while (!text.empty()) {
		const Character character = first_character(text);
		units.push_back(character.length == 0 ? replacement : utf8_decode_char(character));
		text.remove_prefix(character.length == 0 ? unreadable_length(text) : character.length);
	}
	return units;
}

std::optional<std::uint32_t> decimal_to_int(std::string_view text)
{
	std::uint32_t value = 0;
	for (const char digit : text) {
		if (digit < '0' || digit > '9')
			return std::nullopt;
		value = value * 10 + static_cast<std::uint32_t>(digit - '0');
	}
	return value == std::numeric_limits<std::uint32_t>::max() ? std::nullopt : std::optional(value);
}

}
