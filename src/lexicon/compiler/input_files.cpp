#include "lexicon/compiler/input_files.hpp"

#include "lexicon/compiler/line_reader.hpp"
#include "lexicon/exception.hpp"
#include "lexicon/files.hpp"

#include <algorithm>
#include <charconv>
#include <optional>

namespace lexicon {

namespace {

std::string without_spaces(std::string_view text)
{
	std::string kept(text);
	std::erase(kept, ' ');
	return kept;
}

std::uint8_t parse_id(std::string_view text)
{
	unsigned id = 0;
	const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), id);
	if (error != std::errc() || end != text.data() + text.size() || id > 255)
		throw Commom::Exception("The id of a regular expression must be set to a value in [0, 255].");
	return static_cast<std::uint8_t>(id);
}

RegexpEntry parse_regexp(std::string_view line)
{
	// Each field has a byte at least, so the last space stands before the last byte, and the one before it two bytes earlier.
	constexpr std::size_t none = std::string_view::npos;
	const std::size_t id = line.size() < 2 ? none : line.rfind(' ', line.size() - 2);
	const std::size_t result = id == none || id < 2 ? none : line.rfind(' ', id - 2);
	if (result == none || result == 0)
		throw Commom::Exception("The file which contain the regular expressions does not fit with right format.");
	return {std::string(line.substr(0, result)), std::string(line.substr(result + 1, id - result - 1)), parse_id(line.substr(id + 1))};
}

}

std::string read_input_file(const char* path)
{
	std::optional<std::string> content = read_file(path);
	if (!content)
		throw Commom::Exception("The file " + std::string(path) + " doesn't exist");
	return std::move(*content);
}

AttributeTable parse_attributes(std::string_view text, std::string_view line_ends)
{
	AttributeTable table;
	for (std::size_t mark = text.find('#'); mark != std::string_view::npos; mark = text.find('#')) {
		text.remove_prefix(mark + 1);
		const std::size_t colon = text.find(':');
		Attribute& attribute = table.emplace_back(Attribute{without_spaces(text.substr(0, colon)), {}});
		if (colon == std::string_view::npos)
			break;
		text.remove_prefix(colon + 1);
		const std::size_t line_end = text.find_first_of(line_ends);
		std::string_view values = text.substr(0, line_end);
		for (std::size_t comma = values.find(','); comma != std::string_view::npos; comma = values.find(',')) {
			attribute.values.push_back(without_spaces(values.substr(0, comma)));
			values.remove_prefix(comma + 1);
		}
		const std::string last = without_spaces(values);
		if (!last.empty() || line_end != std::string_view::npos)
			attribute.values.push_back(last);
		text.remove_prefix(std::min(line_end, text.size()));
	}
	return table;
}

std::vector<RegexpEntry> parse_regexps(std::string text)
{
	std::erase(text, '\r');
	std::vector<RegexpEntry> entries;
	for (LineReader lines(up_to_zero_byte(text)); !lines.at_end();)
		entries.push_back(parse_regexp(lines.take_line()));
	return entries;
}

std::string_view up_to_zero_byte(std::string_view text)
{
	const std::size_t zero = text.find('\0');
	if (zero == std::string_view::npos)
		return text;
	text = text.substr(0, zero);
	return text.substr(0, text.rfind('\n') + 1);
}

}
