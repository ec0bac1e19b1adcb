// Reads pages through the C interface and tells how much of their text is right, and what is wrong with the rest.

#include "benchmarks/pages/options.hpp"
#include "benchmarks/pages/page_reader.hpp"
#include "benchmarks/pages/picture.hpp"
#include "benchmarks/pages/report.hpp"
#include "benchmarks/pages/speed.hpp"
#include "foundation/util/paths.hpp"
#include "sample_engine/parallel.hpp"

#include <exception>
#include <iostream>

namespace {

using namespace pages;
using sample::TextFlow;

// Fonts named in the options count only for their own language. When none of them is left for this
// one, its fonts for testing step in, so "--font" with a Japanese font leaves Korean pages as they
// were.
BookPrinter make_printer(const sample::Language& language, const Options& options)
{
	std::vector<sample::Font> fonts = options.fonts;
	std::erase_if(fonts, [&](const sample::Font& font) { return font.language != language.tag; });
	if (fonts.empty())
		fonts = sample::find_fonts(language.tag, sample::FontUse::testing);
	const std::filesystem::path texts = options.texts.empty() ? options.data / "texts" : options.texts;
	return {texts / (std::string(language.folder) + ".txt"), fonts};
}

// Every condition is combined with every flow and trouble: 2 conditions, 2 flows and 1 trouble
// give 4 styles, but 2 for Korean, which has no columns. The list is empty for Korean when columns
// are the only flow asked for.
std::vector<PageStyle> list_styles(const sample::Language& language, const Options& options)
{
	std::vector<PageStyle> styles;
	for (const Condition condition : options.conditions) {
		for (const TextFlow flow : options.flows) {
			for (const Trouble trouble : options.troubles) {
				// The common style is copied first, then the four fields that vary are set over
				// it.
				PageStyle style = options.style;
				style.language = language;
				style.condition = condition;
				style.flow = flow;
				style.trouble = trouble;
				if (flow == TextFlow::lines || language.tag != common::LanguageTag::KOREAN)
					styles.push_back(style);
			}
		}
	}
	return styles;
}

std::vector<MeasuredPage> list_pages(const sample::Language& language, const Options& options)
{
	std::vector<MeasuredPage> pages;
	// Numbers run on from first_page for each style alike, so 8 pages from 0 are numbers 0 to 7 in
	// every style.
	for (const PageStyle& style : list_styles(language, options))
		for (unsigned i = 0; i < options.nb_pages; ++i)
			pages.push_back({.style = style, .number = options.first_page + i});
	return pages;
}

std::vector<MeasuredPage> list_laid_out_pages(const sample::Language& language, const Options& options)
{
	std::vector<MeasuredPage> pages;
	for (const Condition condition : options.conditions) {
		for (const Layout& layout : list_layouts(language.tag)) {
			MeasuredPage page{.style = {.language = language, .condition = condition, .flow = layout.page.flow}, .layout = layout};
			pages.push_back(page);
			// A scanned layout is measured twice. The copy with number 1 is turned by the second
			// angle in print.
			if (condition == Condition::scan) {
				page.number = 1;
				pages.push_back(page);
			}
		}
	}
	return pages;
}

BookPage print(const MeasuredPage& measured, const BookPrinter& printer)
{
	// Indexed by the page number, so a scanned layout may only have number 0 or 1. A third angle
	// needs another page in list_laid_out_pages.
	constexpr double degrees[] = {-0.8, 0.5}; // of scanned layouts
	if (!measured.layout)
		return printer.print(measured.number, measured.style);
	return measured.style.condition == Condition::clean ? print(*measured.layout) : print_scan(*measured.layout, degrees[measured.number]);
}

// Runs on several threads at once. It writes to its own page alone, and the reader must belong to
// the calling thread.
void measure(MeasuredPage& measured, const PageReader& reader, const BookPrinter& printer, const std::filesystem::path& pictures)
{
	const BookPage page = print(measured, printer);
	const ReadPage read = reader.read(page.image, measured.layout ? Spaces::none : get_counted_spaces(measured.style));
	measured.nb_characters = page.text.size();
	measured.milliseconds = read.milliseconds;
	measured.errors = find_errors(page, read);
	if (!pictures.empty()) {
		const std::string name = get_name(measured) + "-" + std::to_string(measured.number) + ".png";
		draw_picture(pictures / name, page, measured.style, read, measured.errors);
	}
}

bool measure(const sample::Language& language, const Options& options) // whether the least figures are reached
{
	const BookPrinter printer = make_printer(language, options);
	const PageReader reader(options.data / language.folder / "engine.bin");
	std::vector<MeasuredPage> pages = options.has_layouts ? list_laid_out_pages(language, options) : list_pages(language, options);
	// Nothing to measure is no failure, as for Korean with columns alone.
	if (pages.empty())
		return true;
	if (options.measures_speed) {
		// Speed is measured on the style of the first page only; no report is printed and no
		// limits are compared.
		measure_speed(reader, printer, pages.front().style, options.nb_threads);
		return true;
	}
	common::create_directories(options.pictures);
	// One clone for each thread, made before the threads start; the thread number picks the
	// reader. The vector of pages keeps its size meanwhile, so references into it hold.
	std::vector<PageReader> readers;
	for (unsigned i = 0; i < options.nb_threads; ++i)
		readers.push_back(reader.clone());
	sample::for_each_index(pages.size(), options.nb_threads,
		[&](std::size_t page, unsigned thread) { measure(pages[page], readers[thread], printer, options.pictures); });
	const Figures figures = print_report(pages, options.nb_errors);
	return options.limits.empty() || reach_limits(figures, options.limits);
}

}

int main(int argument_count, char** arguments)
{
	const std::vector<std::string> words(arguments + 1, arguments + argument_count);
	if (words == std::vector<std::string>{"--help"}) {
		std::cout << describe_options();
		return 0;
	}
	Options options;
	try {
		options = parse_options(words);
	} catch (const std::exception& error) {
		std::cerr << error.what() << '\n' << describe_options();
		// Exit codes: 2 for wrong options, 1 when a language failed or missed its limits, 0
		// otherwise.
		return 2;
	}
	bool is_well = true;
	for (const sample::Language& language : options.languages) {
		try {
			// measure stands on the left of &&, so a language is still measured after an earlier
			// one has failed.
			is_well = measure(language, options) && is_well;
		} catch (const std::exception& error) {
			// An error ends this language alone; the next ones are still measured.
			std::cerr << language.folder << ": " << error.what() << '\n';
			is_well = false;
		}
	}
	return is_well ? 0 : 1;
}
