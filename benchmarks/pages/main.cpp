// Reads pages through the C interface and tells how much of their text is right, and what is wrong with the rest.

#include "benchmarks/pages/book_page.hpp"
#include "benchmarks/pages/comparison.hpp"
#include "benchmarks/pages/page_reader.hpp"
#include "benchmarks/pages/picture.hpp"
#include "benchmarks/pages/speed.hpp"
#include "foundation/text/utf8.hpp"
#include "foundation/util/text_error.hpp"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <cstdio>
#include <exception>
#include <iostream>
#include <map>
#include <mutex>
#include <thread>

namespace {

using namespace pages;
using sample::TextFlow;

constexpr const char* usage = R"(usage: pages_benchmarks [OPTION]...
  --language ja|zh-hans|zh-hant|ko  this one alone; may be repeated, as the next two
  --condition clean|scan
  --flow lines|columns  Korean has lines alone
  --text help|prose|last-prose  choose settings on prose, and look at the last once they are chosen; help
  --fonts testing|training  testing
  --font NAME     this one alone, of sample_engine/fonts; may be repeated. Settings are chosen in a font to train with, read with
                  the data of "make_sample_engine FOLDER FONT", which wasn't
  --points N      size of the text; 10
  --spacing N     from character to character, in percent of the font's; 100
  --heading yes|no  of double size, above the text; no
  --ink N         grey level of the text; 0
  --paper N       grey level of the page; 255
  --shadow N      grey levels by which the page gets darker to the right; 0
  --blur N        of scans, in hundredths of a pixel; 70 to 120 by page
  --noise N       of scans, in grey levels; 8
  --pages N       of each kind; 8
  --first N       number of the first page; 0
  --threads N     as many as the machine has
  --data FOLDER   of the engine files and texts, as make_sample_engine writes them
  --engine FILE   in place of that of the sample data; wants one language
  --errors N      the most frequent errors of a kind that are listed; 12
  --pictures FOLDER  draws each page with what was read there
  --measure text|speed  speed: time, threads and memory instead; text
)";

struct Options
{
	std::vector<sample::Language> languages;
	std::vector<Condition> conditions;
	std::vector<TextFlow> flows;
	std::filesystem::path texts; // those of the sample data when empty
	sample::FontUse used_fonts = sample::FontUse::testing;
	std::vector<sample::Font> fonts; // in place of those
	int points = 10;
	double letter_spacing = 1.0;
	bool has_heading = false;
	test_support::Tones tones;
	std::optional<double> blur;
	double noise = 8.0;
	unsigned nb_pages = 8;
	unsigned first_page = 0;
	unsigned nb_threads = std::max(std::thread::hardware_concurrency(), 1U);
	std::size_t nb_errors = 12;
	std::filesystem::path data = ASIAN_OCR_DATA;
	std::filesystem::path engine;
	std::filesystem::path pictures;
	bool measures_speed = false;
};

unsigned parse_number(std::string_view text)
{
	unsigned number = 0;
	const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
	if (error != std::errc() || end != text.data() + text.size())
		throw common::TextError("not a number: " + std::string(text));
	return number;
}

template <class Value>
Value choose(std::string_view text, const std::map<std::string_view, Value>& values)
{
	const auto found = values.find(text);
	if (found == values.end())
		throw common::TextError("unknown: " + std::string(text));
	return found->second;
}

void set_option(Options& options, std::string_view name, std::string_view value)
{
	if (name == "--language") {
		std::map<std::string_view, sample::Language> languages;
		for (const sample::Language& language : sample::languages)
			languages[language.folder] = language;
		options.languages.push_back(choose(value, languages));
	} else if (name == "--condition")
		options.conditions.push_back(choose<Condition>(value, {{"clean", Condition::clean}, {"scan", Condition::scan}}));
	else if (name == "--flow")
		options.flows.push_back(choose<TextFlow>(value, {{"lines", TextFlow::lines}, {"columns", TextFlow::columns}}));
	else if (name == "--text")
		options.texts =
			choose<const char*>(value, {{"help", ""}, {"prose", ASIAN_OCR_PROSE}, {"last-prose", ASIAN_OCR_PROSE "/last_check"}});
	else if (name == "--font")
		options.fonts.push_back(sample::find_font(value));
	else if (name == "--fonts")
		options.used_fonts =
			choose<sample::FontUse>(value, {{"testing", sample::FontUse::testing}, {"training", sample::FontUse::training}});
	else if (name == "--points")
		options.points = static_cast<int>(parse_number(value));
	else if (name == "--spacing")
		options.letter_spacing = parse_number(value) / 100.0;
	else if (name == "--heading")
		options.has_heading = choose<bool>(value, {{"yes", true}, {"no", false}});
	else if (name == "--ink")
		options.tones.ink = parse_number(value);
	else if (name == "--paper")
		options.tones.paper = parse_number(value);
	else if (name == "--shadow")
		options.tones.shadow = parse_number(value);
	else if (name == "--blur")
		options.blur = parse_number(value) / 100.0;
	else if (name == "--noise")
		options.noise = parse_number(value);
	else if (name == "--pages")
		options.nb_pages = parse_number(value);
	else if (name == "--first")
		options.first_page = parse_number(value);
	else if (name == "--threads")
		options.nb_threads = std::max(parse_number(value), 1U);
	else if (name == "--errors")
		options.nb_errors = parse_number(value);
	else if (name == "--data")
		options.data = std::filesystem::absolute(value);
	else if (name == "--engine")
		options.engine = std::filesystem::absolute(value);
	else if (name == "--pictures")
		options.pictures = value;
	else if (name == "--measure")
		options.measures_speed = choose<bool>(value, {{"text", false}, {"speed", true}});
	else
		throw common::TextError("unknown option: " + std::string(name));
}

Options parse_options(int argument_count, char** arguments)
{
	Options options;
	if (argument_count % 2 == 0)
		throw common::TextError("each option has a value");
	for (int i = 1; i < argument_count; i += 2)
		set_option(options, arguments[i], arguments[i + 1]);
	if (options.languages.empty())
		options.languages.assign(std::begin(sample::languages), std::end(sample::languages));
	if (options.conditions.empty())
		options.conditions = {Condition::clean, Condition::scan};
	if (options.flows.empty())
		options.flows = {TextFlow::lines, TextFlow::columns};
	return options;
}

BookPrinter make_printer(const sample::Language& language, const Options& options)
{
	std::vector<sample::Font> fonts = options.fonts;
	std::erase_if(fonts, [&](const sample::Font& font) { return font.language != language.tag; });
	if (fonts.empty())
		fonts = sample::find_fonts(language.tag, options.used_fonts);
	const std::filesystem::path texts = options.texts.empty() ? options.data / "texts" : options.texts;
	return {texts / (std::string(language.folder) + ".txt"), fonts};
}

std::string get_name(const PageStyle& style)
{
	return std::string(style.language.folder) + (style.condition == Condition::clean ? "-clean" : "-scan") +
		(style.flow == TextFlow::lines ? "-lines" : "-columns");
}

struct Job
{
	PageStyle style;
	unsigned page = 0;
	std::size_t nb_characters = 0;
	double milliseconds = 0.0;
	std::vector<ReadingError> errors{};
};

void run(Job& job, const PageReader& reader, const BookPrinter& printer, const Options& options)
{
	const BookPage page = printer.print(job.page, job.style);
	const ReadPage read = reader.read(page.image, has_spaces(job.style.language.tag));
	job.nb_characters = page.text.size();
	job.milliseconds = read.milliseconds;
	job.errors = find_errors(page, read);
	if (!options.pictures.empty())
		draw_picture(options.pictures / (get_name(job.style) + "-" + std::to_string(job.page) + ".png"), page, job.style, read, job.errors);
}

void run_all(std::vector<Job>& jobs, const PageReader& reader, const BookPrinter& printer, const Options& options)
{
	std::atomic<std::size_t> next = 0;
	std::exception_ptr failure;
	std::mutex failure_lock;
	const auto work = [&](const PageReader& own_reader) {
		try {
			for (std::size_t i = next++; i < jobs.size(); i = next++)
				run(jobs[i], own_reader, printer, options);
		} catch (...) {
			const std::lock_guard guard(failure_lock);
			failure = std::current_exception();
			next = jobs.size();
		}
	};
	std::vector<PageReader> readers;
	readers.reserve(options.nb_threads);
	for (unsigned i = 0; i < options.nb_threads; ++i)
		readers.push_back(reader.clone());
	{
		std::vector<std::jthread> threads;
		threads.reserve(readers.size());
		for (const PageReader& own_reader : readers)
			threads.emplace_back(work, std::cref(own_reader));
	}
	if (failure)
		std::rethrow_exception(failure);
}

const char* get_name(ErrorKind kind)
{
	switch (kind) {
	case ErrorKind::unknown:
		return "not recognised";
	case ErrorKind::wrong_choice:
		return "wrong choice";
	case ErrorKind::wrong_cell:
		return "wrong cell";
	case ErrorKind::lost:
		return "lost";
	case ErrorKind::added:
		return "added";
	case ErrorKind::lost_space:
		return "lost space";
	case ErrorKind::added_space:
		return "added space";
	case ErrorKind::order:
		return "order of lines";
	case ErrorKind::width:
		return "(other width)";
	}
	return "";
}

std::string describe(const ReadingError& error)
{
	const std::string truth = error.truth != 0 ? common::encode_utf8(error.truth) : "";
	const std::string read = error.read != 0 ? common::encode_utf8(error.read) : "";
	return truth.empty() || read.empty() ? truth + read : truth + ">" + read;
}

template <class Key>
std::vector<std::pair<int, Key>> sort_by_count(const std::map<Key, int>& counts)
{
	std::vector<std::pair<int, Key>> sorted;
	sorted.reserve(counts.size());
	for (const auto& [key, count] : counts)
		sorted.emplace_back(count, key);
	std::stable_sort(sorted.begin(), sorted.end(), [](const auto& a, const auto& b) { return a.first > b.first; });
	return sorted;
}

// A kind to a line, the largest one first, with its most frequent cases.
void print_errors(const std::vector<ReadingError>& errors, std::size_t nb_listed)
{
	std::map<ErrorKind, int> kinds;
	std::map<ErrorKind, std::map<std::string, int>> cases;
	for (const ReadingError& error : errors) {
		++kinds[error.kind];
		++cases[error.kind][describe(error)];
	}
	for (const auto& [count, kind] : sort_by_count(kinds)) {
		std::printf("  %5d %-15s", count, get_name(kind));
		const auto sorted = sort_by_count(cases[kind]);
		for (std::size_t i = 0; i < std::min(sorted.size(), nb_listed); ++i)
			std::printf(" %s %d ", sorted[i].second.c_str(), sorted[i].first);
		std::printf("\n");
	}
}

void print_report(const std::vector<Job>& jobs, std::size_t nb_listed)
{
	std::map<std::string, std::vector<const Job*>> groups;
	for (const Job& job : jobs)
		groups[get_name(job.style)].push_back(&job);
	for (const auto& [name, group] : groups) {
		std::size_t nb_characters = 0;
		double milliseconds = 0.0;
		std::vector<ReadingError> errors;
		for (const Job* job : group) {
			nb_characters += job->nb_characters;
			milliseconds += job->milliseconds;
			errors.insert(errors.end(), job->errors.begin(), job->errors.end());
		}
		const auto nb_errors =
			std::count_if(errors.begin(), errors.end(), [](const ReadingError& error) { return error.kind != ErrorKind::width; });
		const double wrong = static_cast<double>(nb_errors) / static_cast<double>(std::max<std::size_t>(nb_characters, 1));
		std::printf("%-22s %6.2f %% of %zu characters, %.0f ms a page\n", name.c_str(), 100.0 * (1.0 - wrong), nb_characters,
			milliseconds / static_cast<double>(group.size()));
		print_errors(errors, nb_listed);
	}
	std::fflush(stdout);
}

void measure(const sample::Language& language, const Options& options)
{
	const BookPrinter printer = make_printer(language, options);
	const auto describe_page = [&](Condition condition, TextFlow flow) {
		return PageStyle{language, condition, flow, options.points, options.letter_spacing, options.has_heading, options.tones,
			options.blur, options.noise};
	};
	const PageReader reader(options.engine.empty() ? options.data / language.folder / "engine.bin" : options.engine);
	if (options.measures_speed) {
		measure_speed(reader, printer, describe_page(options.conditions.front(), options.flows.front()), options.nb_threads);
		return;
	}
	std::vector<Job> jobs;
	for (const Condition condition : options.conditions)
		for (const TextFlow flow : options.flows)
			for (unsigned page = 0; page < options.nb_pages; ++page)
				if (flow == TextFlow::lines || language.tag != common::LanguageTag::KOREAN)
					jobs.push_back({describe_page(condition, flow), options.first_page + page});
	run_all(jobs, reader, printer, options);
	print_report(jobs, options.nb_errors);
}

}

int main(int argument_count, char** arguments)
{
	if (argument_count == 2 && std::string_view(arguments[1]) == "--help") {
		std::cout << usage;
		return 0;
	}
	Options options;
	try {
		options = parse_options(argument_count, arguments);
	} catch (const std::exception& error) {
		std::cerr << error.what() << '\n' << usage;
		return 2;
	}
	bool is_complete = true;
	for (const sample::Language& language : options.languages) {
		try {
			measure(language, options);
		} catch (const std::exception& error) {
			std::cerr << language.folder << ": " << error.what() << '\n';
			is_complete = false;
		}
	}
	return is_complete ? 0 : 1;
}
