#pragma once

#include <cstdint>

namespace ocr {

enum class LetterCase : std::uint8_t
{
	none,
	small,
	capital
};

// Of the letters of Western European languages
constexpr LetterCase get_letter_case(char16_t c)
{
	if ((c >= u'a' && c <= u'z') || (c >= u'à' && c <= u'ü') || c == u'œ' || c == u'ß')
		return LetterCase::small;
	if ((c >= u'A' && c <= u'Z') || (c >= u'À' && c <= u'Ü') || c == u'Œ' || c == u'ẞ')
		return LetterCase::capital;
	return LetterCase::none;
}

// A character without the other case stays as it is.
constexpr char16_t with_letter_case(char16_t c, LetterCase wanted)
{
	constexpr int distance = u'a' - u'A';
	const LetterCase now = get_letter_case(c);
	if (now == LetterCase::none || now == wanted || c == u'÷' || c == u'×') // the signs stand among the letters
		return c;
	const bool to_capital = wanted == LetterCase::capital;
	if (c == u'œ' || c == u'Œ')
		return to_capital ? u'Œ' : u'œ';
	if (c == u'ß' || c == u'ẞ')
		return to_capital ? u'ẞ' : u'ß';
	return static_cast<char16_t>(to_capital ? c - distance : c + distance);
}

}
