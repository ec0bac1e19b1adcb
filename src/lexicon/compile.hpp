#pragma once

#include <string>

namespace lexicon {

// The files that make a lexicon; the last two may be missing. With attributes it is one with leaves.
struct CompilerInput
{
	const char* source = nullptr;
	const char* regexps = nullptr;
	const char* attributes = nullptr;
	bool already_sorted = false; // the words come in ascending order of their bytes, each once

	bool has_leaves() const { return attributes != nullptr; }
};

std::string compile_body(const CompilerInput& input);

}
