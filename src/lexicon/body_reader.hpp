#pragma once

#include "lexicon/exception.hpp"

#include <cstdint>
#include <string_view>

namespace lexicon {

class CorruptedBody : public Commom::Exception
{
public:
	CorruptedBody() : Exception("Maybe your dictionary file is corrupted.") {}
};

// Reads the body of a compiled lexicon from its start to its end, and throws CorruptedBody rather than read past it.
// The body has to stay where it is as long as the texts are used.
class BodyReader
{
public:
	explicit BodyReader(std::string_view body) : left_(body) {}

	std::uint32_t read_number(); // little-endian
	std::string_view read_bytes(std::size_t size);
	std::string_view read_word(); // up to a space or a zero byte, which is skipped
	std::string_view read_rest() { return read_bytes(left_.size()); }

private:
	std::string_view left_;
};

}
