#pragma once

#include <algorithm>
#include <string_view>

namespace lexicon {

// The text from the first character on that is none of `skipped`.
inline std::string_view skip(std::string_view text, std::string_view skipped)
{
	return text.substr(std::min(text.find_first_not_of(skipped), text.size()));
}

// The lines of a text. A line feed ends a line, and the end of the text one that is not empty.
class LineReader
{
public:
	explicit LineReader(std::string_view text) : rest_(text) {}

	bool at_end() const { return rest_.empty(); }
	std::string_view line() const { return rest_.substr(0, rest_.find('\n')); }

	std::string_view take_line()
	{
		const std::string_view taken = line();
		rest_.remove_prefix(std::min(taken.size() + 1, rest_.size()));
		return taken;
	}

private:
	std::string_view rest_;
};

}
