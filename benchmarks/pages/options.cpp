/*
 * Turns pairs of name and value from the command line into Options, and writes the help from the
 * same table. parse_options looks up each name in all_options and calls its setter, which converts
 * the value and stores it. Options that may be repeated append to a list, the others overwrite, so
 * the last one holds. Lists that are still empty at the end get their defaults, and wrong input is
 * thrown as a TextError.
 */
#include "benchmarks/pages/options.hpp"

#include "foundation/util/text_error.hpp"

#include <algorithm>
#include <charconv>
#include <map>
#include <string_view>
#include <thread>

namespace pages {

namespace {

using sample::TextFlow;

// Takes digits alone, and all of the text: "12a" stops before its end, while "", "-5" and a number
// too large for unsigned give an error. All three end in the same exception.
unsigned parse_number(std::string_view text)
{
	unsigned number = 0;
	const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
	if (error != std::errc() || end != text.data() + text.size())
		throw common::TextError("not a number: " + std::string(text));
	return number;
}

// The values offered by an option are the keys of the map. Callers that pass a braced list must
// name Value, since it can't be deduced from one.
template <class Value>
Value choose(std::string_view text, const std::map<std::string_view, Value>& values)
{
	const auto found = values.find(text);
	if (found == values.end())
		throw common::TextError("unknown: " + std::string(text));
	return found->second;
}

sample::Language find_language(std::string_view folder)
{
	std::map<std::string_view, sample::Language> languages;
	for (const sample::Language& language : sample::languages)
		languages[language.folder] = language;
	return choose(folder, languages);
}

// Appends to what is there, so the option can be repeated; a trouble named twice is in the list
// twice.
void add_troubles(std::string_view name, std::vector<Trouble>& troubles)
{
	std::map<std::string_view, Trouble> named;
	// The map is filled even for "all", which adds the troubles in the order of all_troubles
	// instead of that of the map.
	for (const auto& [its_name, trouble] : all_troubles()) {
		named[its_name] = trouble;
		if (name == "all")
			troubles.push_back(trouble);
	}
	if (name != "all")
		troubles.push_back(choose(name, named));
}

std::string list_troubles()
{
	// Each name brings its own space in front, so the list can follow "troubles:" directly.
	std::string text;
	for (const auto& [name, trouble] : all_troubles())
		text += " " + std::string(name);
	return text;
}

struct Option
{
	std::string_view name;
	std::string_view values;
	std::string_view help; // ends with what holds without the option
	// A plain function pointer, which keeps the table constexpr; the lambdas below convert to it
	// because they capture nothing.
	void (*set)(Options& options, std::string_view value);
};

// The single place where an option is defined: a new entry is found by find_option and shown by
// describe_options, in the order of this table.
constexpr Option all_options[] = {
	{"--language", "ja|zh-hans|zh-hant|ko", "may be repeated, as the next four; all",
		[](Options& options, std::string_view value) { options.languages.push_back(find_language(value)); }},
	{"--condition", "clean|scan", "both",
		[](Options& options, std::string_view value) {
			options.conditions.push_back(choose<Condition>(value, {{"clean", Condition::clean}, {"scan", Condition::scan}}));
		}},
	{"--flow", "lines|columns", "both, but Korean has lines alone",
		[](Options& options, std::string_view value) {
			options.flows.push_back(choose<TextFlow>(value, {{"lines", TextFlow::lines}, {"columns", TextFlow::columns}}));
		}},
	{"--trouble", "NAME|all", "what makes a page hard to read, from the list below; none",
		[](Options& options, std::string_view value) { add_troubles(value, options.troubles); }},
	{"--font", "NAME", "of sample_engine/fonts.cpp; those to test with",
		[](Options& options, std::string_view value) { options.fonts.push_back(sample::find_font(value)); }},
	{"--latin-font", "NAME", "for Latin characters, whose blanks count then; that of the others",
		[](Options& options, std::string_view value) { options.style.latin_font = sample::find_font(value).name; }},
	{"--text", "help|prose|last-prose|mixed",
		"settings are chosen on prose, and checked on the last one; mixed is Japanese with English; help",
		[](Options& options, std::string_view value) {
			// The folder is joined to ASIAN_OCR_PROSE by the compiler, so the macro has to be a
			// string literal.
			options.texts = choose<const char*>(value,
				{{"help", ""}, {"prose", ASIAN_OCR_PROSE}, {"last-prose", ASIAN_OCR_PROSE "/last_check"},
					{"mixed", ASIAN_OCR_PROSE "/mixed"}});
		}},
	{"--points", "N", "size of the text; 10",
		[](Options& options, std::string_view value) { options.style.points = static_cast<int>(parse_number(value)); }},
	{"--spacing", "N", "from character to character, in percent of the font's; 100",
		[](Options& options, std::string_view value) { options.style.letter_spacing = parse_number(value) / 100.0; }},
	{"--heading", "yes|no", "a line of double size above the text; no",
		[](Options& options, std::string_view value) {
			options.style.has_heading = choose<bool>(value, {{"yes", true}, {"no", false}});
		}},
	{"--columns", "yes|no", "pages in columns, in tiers and with tables, a few of each language, in place of book pages; no",
		[](Options& options, std::string_view value) {
			options.has_layouts = choose<bool>(value, {{"yes", true}, {"no", false}});
		}},
	{"--ink", "N", "grey level of the text; 0",
		[](Options& options, std::string_view value) { options.style.tones.ink = parse_number(value); }},
	{"--paper", "N", "grey level of the page; 255",
		[](Options& options, std::string_view value) { options.style.tones.paper = parse_number(value); }},
	{"--shadow", "N", "grey levels by which the page gets darker to the right; 0",
		[](Options& options, std::string_view value) { options.style.tones.shadow = parse_number(value); }},
	{"--blur", "N", "of scans, in hundredths of a pixel; 70 to 120 by page",
		[](Options& options, std::string_view value) { options.style.blur = parse_number(value) / 100.0; }},
	{"--noise", "N", "of scans, in grey levels; 8",
		[](Options& options, std::string_view value) { options.style.noise = parse_number(value); }},
	{"--bitonal", "yes|no", "pages without grey levels; no",
		[](Options& options, std::string_view value) {
			options.style.is_bitonal = choose<bool>(value, {{"yes", true}, {"no", false}});
		}},
	{"--pages", "N", "of each kind; 8", [](Options& options, std::string_view value) { options.nb_pages = parse_number(value); }},
	{"--first", "N", "number of the first page; 0",
		[](Options& options, std::string_view value) { options.first_page = parse_number(value); }},
	{"--threads", "N", "as many as the machine has",
		[](Options& options, std::string_view value) { options.nb_threads = std::max(parse_number(value), 1U); }},
	{"--data", "FOLDER", "written by make_sample_engine; that of the build",
		[](Options& options, std::string_view value) { options.data = std::filesystem::absolute(value); }},
	{"--errors", "N", "how many cases of each kind of error are listed; 12",
		[](Options& options, std::string_view value) { options.nb_errors = parse_number(value); }},
	{"--pictures", "FOLDER", "where each page is drawn with what was read there; nowhere",
		[](Options& options, std::string_view value) { options.pictures = value; }},
	{"--limits", "FILE", "least figures for each kind of page, an error when one isn't reached; none",
		[](Options& options, std::string_view value) { options.limits = read_limits(value); }},
	{"--measure", "text|speed", "speed: time, threads and memory; text",
		[](Options& options, std::string_view value) {
			options.measures_speed = choose<bool>(value, {{"text", false}, {"speed", true}});
		}},
};

// The name must match in full. The reference stays valid, as the table lives as long as the
// program.
const Option& find_option(std::string_view name)
{
	const Option* const found =
		std::find_if(std::begin(all_options), std::end(all_options), [&](const Option& option) { return option.name == name; });
	if (found == std::end(all_options))
		throw common::TextError("unknown option: " + std::string(name));
	return *found;
}

}

Options parse_options(const std::vector<std::string>& arguments)
{
	Options options;
	// hardware_concurrency may return 0 when the number is unknown. Set before the loop, so that
	// "--threads" overrides it.
	options.nb_threads = std::max(std::thread::hardware_concurrency(), 1U);
	// Names and values alternate. An even count is what allows the loop below to look at i + 1.
	if (arguments.size() % 2 != 0)
		throw common::TextError("each option has a value");
	for (std::size_t i = 0; i < arguments.size(); i += 2)
		find_option(arguments[i]).set(options, arguments[i + 1]);
	// Defaults for lists come after the loop, because the setters append: set earlier, they would
	// stay beside the values asked for.
	if (options.languages.empty())
		options.languages.assign(std::begin(sample::languages), std::end(sample::languages));
	if (options.conditions.empty())
		options.conditions = {Condition::clean, Condition::scan};
	if (options.flows.empty())
		options.flows = {TextFlow::lines, TextFlow::columns};
	if (options.troubles.empty())
		options.troubles = {Trouble::none};
	return options;
}

std::string describe_options()
{
	constexpr std::size_t column = 36;
	std::string text = "usage: pages_benchmarks [OPTION VALUE]...\n";
	for (const Option& option : all_options) {
		std::string line = "  " + std::string(option.name) + " " + std::string(option.values);
		// Pads to the column of the help texts, and leaves at least one blank when a line is too
		// long. The line of "--text" has 36 characters and so grows to 37, while that of
		// "--language" has 34 and is filled up to 36.
		line.resize(std::max(column, line.size() + 1), ' ');
		text += line + std::string(option.help) + "\n";
	}
	return text + "troubles:" + list_troubles() + "\n";
}

}
