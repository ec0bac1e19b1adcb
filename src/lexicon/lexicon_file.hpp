#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The file around the body of a compiled lexicon: a text that a person can read, with the number of the lexicon
// between two '*', then a marker, then the body, partly compressed.
namespace lexicon {

enum class Compression : unsigned char
{
	head,  // only of the first twentieth
	twice, // of all, and then of the first twentieth again
};

struct LexiconFile
{
	std::uint32_t identifier = 0;
	std::string body;
};

LexiconFile read_lexicon_file(const char* path);

// `version_file` holds the text with the number. The output is only touched once all is ready to be written.
void write_lexicon_file(const char* path, const char* version_file, std::string_view body, Compression compression);

}
