#include "tests/api/lexicon_fixture.hpp"

#include "lexicon/text.hpp"

#include <stdexcept>

std::string LexiconTest::write(const std::string& name, std::string_view content) const
{
	test_support::write_file(path(name), content);
	return path(name);
}

Lexicon LexiconTest::build_and_load(std::string_view source, const char* attributes) const
{
	LexHandle* handle = nullptr;
	if (lex_buildAndLoad(&handle, write("source", source).c_str(), 0, nullptr, attributes) != 1)
		throw std::runtime_error(lex_getLastError());
	return Lexicon(handle);
}

Lexicon LexiconTest::make(std::string_view source) const
{
	return build_and_load(source, nullptr);
}

Lexicon LexiconTest::make_with_leaves(std::string_view source, std::string_view attributes) const
{
	return build_and_load(source, write("attributes", attributes).c_str());
}

bool LexiconTest::build(std::string_view source, const std::string& output, const char* attributes, bool compress_twice) const
{
	const std::string version = write("version", "Test words\r\n*1234*\r\n");
	return lex_build(write("source", source).c_str(), output.c_str(), version.c_str(), compress_twice ? 1 : 0, 0, nullptr, attributes) == 1;
}

std::string to_utf8(std::u16string_view text)
{
	std::string bytes;
	for (const char16_t character : text)
		bytes += lexicon::utf8_encode_char(character).text();
	return bytes;
}

std::vector<std::string> words_of(const LexWordList* list)
{
	std::vector<std::string> words;
	std::uint16_t* units = nullptr;
	for (std::int32_t length = 0; (length = lex_getNthWord(list, static_cast<std::int32_t>(words.size()), &units)) >= 0;) {
		const Owned<std::uint16_t> owned(units);
		const std::u16string word(units, units + length);
		words.push_back(to_utf8(word.substr(0, word.find(u'\0'))));
	}
	return words;
}
