#include "lexicon/compile.hpp"

#include "lexicon/compiler/automaton_builder.hpp"
#include "lexicon/compiler/body_writer.hpp"
#include "lexicon/compiler/input_files.hpp"
#include "lexicon/compiler/source_reader.hpp"
#include "lexicon/exception.hpp"
#include "lexicon/file_format.hpp"
#include "lexicon/rule_list.hpp"

#include <algorithm>

namespace lexicon {

namespace {

void sort_words(std::vector<SourceWord>& words)
{
	std::sort(words.begin(), words.end());
	words.erase(std::unique(words.begin(), words.end()), words.end());
}

AutomatonBuilder::Automaton build_automaton(const std::vector<SourceWord>& words)
{
	AutomatonBuilder builder;
	for (const SourceWord& word : words)
		builder.add(word);
	return builder.finish();
}

// Throws when no lexicon can have these rules.
std::string start_body(const std::vector<std::string>& rules)
{
	std::string body;
	append_rules(body, rules);
	BodyReader reader(body);
	DictionaryQuery::parse_rule_list(reader);
	return body;
}

std::string compile_with_leaves(std::string text, const std::vector<RegexpEntry>& regexps, const AttributeTable& attributes)
{
	SourceWords source = read_source_with_leaves(text, attributes);
	sort_words(source.words);
	std::string entries;
	append_automaton(entries, build_automaton(source.words));

	std::string body = start_body(source.rules);
	append_regexps(body, regexps);
	append_attributes(body, attributes);
	append_number(body, static_cast<std::uint32_t>(entries.size() + 4)); // with the four bytes of this number
	body += entries;
	append_leaves(body, source.leaves);
	return body;
}

std::string compile_without_leaves(std::string text, const std::vector<RegexpEntry>& regexps, bool already_sorted)
{
	SourceWords source = read_source(text);
	if (!already_sorted) {
		if (source.words.empty())
			throw Commom::Exception("no words found to build the dictionary structure. Please check your file.");
		sort_words(source.words);
	}
	std::string body = start_body(source.rules);
	append_regexps(body, regexps);
	append_automaton(body, build_automaton(source.words));
	return body;
}

}

std::string compile_body(const CompilerInput& input)
{
	if (input.has_leaves() && input.already_sorted)
		throw Commom::Exception("You can not use the functionality of source file already sorted when using lexicons with leaves.\n");
	std::string source = read_input_file(input.source);
	const std::vector<RegexpEntry> regexps =
		input.regexps != nullptr ? parse_regexps(read_input_file(input.regexps)) : std::vector<RegexpEntry>();
	if (!input.has_leaves())
		return compile_without_leaves(std::move(source), regexps, input.already_sorted);
	using namespace std::string_view_literals;
	return compile_with_leaves(std::move(source), regexps, parse_attributes(read_input_file(input.attributes), "\n\r\0"sv));
}

}
