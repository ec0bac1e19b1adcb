// Makes the sample engine files and all that they need, out of the fonts and texts of Debian: make_sample_engine FOLDER [FONT]...
// Nothing is trained with the fonts that are named; settings are chosen on pages printed in them.
#include "foundation/util/paths.hpp"
#include "foundation/util/text_error.hpp"
#include "sample_engine/asian_shapes.hpp"
#include "sample_engine/bigram_tables.hpp"
#include "sample_engine/dictionaries.hpp"
#include "sample_engine/engine_files.hpp"
#include "sample_engine/font_metrics.hpp"
#include "sample_engine/korean_words.hpp"
#include "sample_engine/latin_files.hpp"
#include "sample_engine/power_function.hpp"
#include "sample_engine/smoothed_bigrams.hpp"

#include <fcntl.h>
#include <sys/file.h>

#include <exception>
#include <iostream>
#include <string>
#include <vector>

namespace {

// Waits for another build that makes files there. The lock ends with this process.
void lock_folder(const std::filesystem::path& folder)
{
	const int directory = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
	if (directory < 0 || flock(directory, LOCK_EX) != 0)
		throw common::TextError("could not lock the folder " + folder.string());
}

}

int main(int argument_count, char** arguments)
{
	if (argument_count < 2) {
		std::cerr << "usage: make_sample_engine FOLDER [FONT TO LEAVE OUT]...\n";
		return 2;
	}
	const std::filesystem::path data = arguments[1];
	const std::vector<std::string> fonts_left_out(arguments + 2, arguments + argument_count);
	try {
		for (const std::string& font : fonts_left_out)
			sample::find_font(font); // throws when it is misspelt
		common::create_directories(data);
		lock_folder(data);
		sample::make_dictionaries(data, fonts_left_out);
		sample::make_asian_shapes(data, fonts_left_out);
		sample::make_power_function(data);
		sample::make_bigram_tables(data);
		sample::make_font_metrics(data, fonts_left_out);
		sample::make_korean_words(data);
		sample::make_smoothed_bigrams(data);
		sample::make_latin_files(data);
		sample::make_engine_files(data);
	} catch (const std::exception& error) {
		std::cerr << "make_sample_engine: " << error.what() << '\n';
		return 1;
	}
	return 0;
}
