#pragma once

#include "asian_ocr/lexicon.h"
#include "tests/support/files.hpp"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct LexiconDeleter
{
	void operator()(LexHandle* handle) const { lex_close(handle); }
	void operator()(LexWordList* list) const { lex_deleteList(list); }
	void operator()(LexCharList* list) const { lex_deleteListNextChars(list); }
	void operator()(LexLeafList* list) const { lex_deleteLeaves(list); }
	void operator()(LexDivisionList* list) const { lex_deleteWordsDivided(list); }
	void operator()(char* text) const { lex_deleteChar(text); }
	void operator()(std::uint16_t* word) const { lex_deleteWord(word); }
};
template <class Object>
using Owned = std::unique_ptr<Object, LexiconDeleter>;

using Lexicon = Owned<LexHandle>;

// Each test has a folder of its own.
class LexiconTest : public testing::Test
{
protected:
	std::string path(const std::string& name) const { return (folder.path / name).string(); }
	std::string write(const std::string& name, std::string_view content) const; // answers the path

	// Both throw the last error when they fail.
	Lexicon make(std::string_view source) const;
	Lexicon make_with_leaves(std::string_view source, std::string_view attributes) const;

	// Compiles into a file; false for a failure.
	bool build(std::string_view source, const std::string& output, const char* attributes = nullptr, bool compress_twice = false) const;

private:
	Lexicon build_and_load(std::string_view source, const char* attributes) const;

	const test_support::TemporaryFolder folder;
};

std::string to_utf8(std::u16string_view text);

// The words of a list, without the zero that those of direct lookups have at their end.
std::vector<std::string> words_of(const LexWordList* list);
