/*
 * Drives the engine through its C interface and flattens its tree of pages, zones, lines, words
 * and blobs into one list of characters. PageReader::read times the reading of the image alone,
 * then list_text walks the result by handles, where -1 ends each level. Errors of the engine come
 * as codes or messages and are thrown as TextError.
 */
#include "benchmarks/pages/page_reader.hpp"

#include "foundation/util/text_error.hpp"

#include <array>
#include <ctime>

namespace pages {

namespace {

// Of this thread alone, so that other work on the machine doesn't count.
double get_processor_milliseconds()
{
	timespec time{};
	clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
	// 1 second and 500000000 nanoseconds give 1500 milliseconds.
	return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

std::u16string get_value(ResultHandle* result, int blob)
{
	// Starts as zeros and is read up to the first zero, so 63 units fit. Without a zero, at()
	// throws instead of running past the end.
	std::array<std::uint16_t, 64> value{};
	asian_get_blob_value(result, blob, value.data(), value.size());
	std::u16string text;
	for (std::size_t i = 0; value.at(i) != 0; ++i)
		text += static_cast<char16_t>(value.at(i));
	return text;
}

common::Box get_box(ResultHandle* result, int blob)
{
	std::array<double, 4> box{}; // x start, x end, y start, y end
	asian_get_bbox_blob(result, blob, box.data());
	// The interface gives both x before both y, while Box starts with right and bottom, hence the
	// mixed indices.
	return {.right = box[1], .bottom = box[3], .left = box[0], .top = box[2]};
}

std::vector<ReadCharacter> list_word(ResultHandle* result, int word, int line)
{
	std::vector<ReadCharacter> text;
	for (int blob = asian_get_first_blob(result, word); blob != -1; blob = asian_get_next_blob(result, blob)) {
		std::u16string alternates;
		// The first alternate is asked of the blob itself, each further one of the alternate
		// before it.
		for (int other = asian_get_next_alternate_blob(result, blob); other != -1; other = asian_get_next_alternate_blob(result, other))
			alternates += get_value(result, other);
		// A blob may hold several characters. They all get its box and its alternates.
		for (const char16_t character : get_value(result, blob))
			text.push_back({character, line, get_box(result, blob), alternates});
	}
	return text;
}

// Lines are parted by a space only where all spaces count.
bool has_space_between(const ReadCharacter& previous, const ReadCharacter& next, Spaces spaces)
{
	return counts_space(spaces, previous.character, next.character) && (spaces == Spaces::all || previous.line == next.line);
}

std::vector<ReadCharacter> list_text(ResultHandle* result, Spaces spaces)
{
	std::vector<ReadCharacter> text;
	// Counts through all zones and pages and is not reset, so a line number stands for one line of
	// the whole result. Lines without words count too.
	int nb_lines = 0;
	for (int page = asian_get_first_page(result); page != -1; page = asian_get_next_page(result, page)) {
		for (int zone = asian_get_first_text_zone(result, page); zone != -1; zone = asian_get_next_text_zone(result, zone)) {
			for (int line = asian_get_first_line(result, zone); line != -1; line = asian_get_next_line(result, line), ++nb_lines) {
				for (int word = asian_get_first_word(result, line); word != -1; word = asian_get_next_word(result, word)) {
					const std::vector<ReadCharacter> characters = list_word(result, word, nb_lines);
					// Checked before the word is added, while text.back() is still the last
					// character of the word before. Empty words neither get a space nor hide that
					// character.
					if (!text.empty() && !characters.empty() && has_space_between(text.back(), characters.front(), spaces))
						text.push_back({u' ', nb_lines, characters.front().box, {}});
					text.insert(text.end(), characters.begin(), characters.end());
				}
			}
		}
	}
	return text;
}

// The message must be asked of the handle that the failed call worked on.
void check(int code, EngineHandle* asked)
{
	if (code != ASIAN_OK)
		throw common::TextError(asian_get_last_error(asked));
}

}

PageReader::PageReader(const std::filesystem::path& engine_file) :
	engine(test_support::open_engine(engine_file.filename(), {engine_file.parent_path()}))
{
	// Opening returns no code here, so an empty message is what tells success.
	if (const std::string error = asian_get_last_error(engine.get()); !error.empty())
		throw common::TextError(error);
}

PageReader PageReader::clone() const
{
	EngineHandle* copy = nullptr;
	const int code = asian_clone_engine(engine.get(), &copy);
	// The copy gets its owner before check may throw. The message of a failure is then asked of
	// the copy, not of this engine.
	PageReader reader{test_support::Engine(copy)};
	check(code, copy);
	return reader;
}

ReadPage PageReader::read(const common::BasicImage& image, Spaces spaces) const
{
	const test_support::Result result(asian_create_ocr_result());
	const double start = get_processor_milliseconds();
	check(asian_read(engine.get(), result.get(), image.get_data(), image.get_width(), image.get_height(), image.get_bytes_per_line(),
			  static_cast<int>(image.get_type()), image.get_resolution_x(), image.get_resolution_y(), nullptr, nullptr, nullptr, 0, 100),
		engine.get());
	// Taken before list_text runs, so walking the result is not part of the time.
	const double end = get_processor_milliseconds();
	return {list_text(result.get(), spaces), end - start};
}

}
