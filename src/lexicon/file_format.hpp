#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The numbers of a compiled lexicon: little-endian, except for the values of the leaves.
namespace lexicon {

inline std::uint32_t decode_number(std::string_view bytes)
{
	std::uint32_t number = 0;
	for (std::size_t i = 4; i-- > 0;)
		number = number << 8 | static_cast<unsigned char>(bytes[i]);
	return number;
}

inline void append_number(std::string& bytes, std::uint32_t number)
{
	for (int shift = 0; shift < 32; shift += 8)
		bytes.push_back(static_cast<char>(number >> shift));
}

// One transition of the automaton. In a lexicon with leaves a word ends with one or more leaf entries:
// transitions with the byte 0 and the end of a word, which have the number of a leaf in place of a child.
struct NodeEntry
{
	static constexpr std::size_t size = 4;
	static constexpr std::uint32_t no_child = 0x3FFFFE;
	static constexpr std::uint32_t max_child = 0x1FFFFF;

	unsigned char byte = 0;
	bool word_end = false;
	bool last_sibling = false;
	std::uint32_t child = no_child; // the entry at which the group of the next state begins
};

inline NodeEntry decode_entry(std::string_view bytes)
{
	const auto at = [&](std::size_t index) { return static_cast<unsigned char>(bytes[index]); };
	const std::uint32_t child = (at(1) & 0x3FU) << 16 | static_cast<std::uint32_t>(at(2)) << 8 | at(3);
	return {at(0), (at(1) & 0x80) != 0, (at(1) & 0x40) != 0, child > NodeEntry::max_child ? NodeEntry::no_child : child};
}

inline void append_entry(std::string& bytes, const NodeEntry& entry)
{
	const std::uint32_t marks = (entry.word_end ? 0x80U : 0U) | (entry.last_sibling ? 0x40U : 0U);
	bytes.push_back(static_cast<char>(entry.byte));
	bytes.push_back(static_cast<char>(marks | entry.child >> 16));
	bytes.push_back(static_cast<char>(entry.child >> 8));
	bytes.push_back(static_cast<char>(entry.child));
}

}
