#include "sample_engine/latin_files.hpp"

#include "outside/checksum.hpp"
#include "sample_engine/languages.hpp"
#include "sample_engine/made_files.hpp"
#include "serialization/file_buffer.hpp"

#include <span>
#include <string>

namespace sample {

namespace {

constexpr const char* tesseract_data = "/usr/share/tesseract-ocr/5/tessdata/eng.traineddata"; // of tesseract-ocr-eng

void make_latin_files_in(const std::filesystem::path& folder)
{
	const common::FileReadBuffer letters(tesseract_data);
	std::string latin(letters.contents());
	const Checksum checksum = compute_checksum(std::as_bytes(std::span(latin)));
	latin.append(checksum.begin(), checksum.end());
	write_file(folder / "latin.ocr", latin);
	write_file(folder / "eng.qlex", "Words as in latin.ocr\n");
	write_file(folder / "nop.qlex", "");
}

}

void make_latin_files(const std::filesystem::path& data)
{
	const std::string origin = ASIAN_OCR_MAKER_SOURCES + std::to_string(std::filesystem::file_size(tesseract_data));
	for (const Language& language : languages) {
		const std::filesystem::path folder = data / language.folder;
		make_if_changed(folder / "latin_made_from.txt", origin, [&] { make_latin_files_in(folder); });
	}
}

}
