#include "sample_engine/latin_files.hpp"

#include "sample_engine/languages.hpp"
#include "sample_engine/made_files.hpp"
#include "serialization/file_buffer.hpp"

#include <zlib.h>

#include <cstdint>
#include <string>

namespace sample {

namespace {

constexpr const char* tesseract_data = "/usr/share/tesseract-ocr/5/tessdata/eng.traineddata"; // of tesseract-ocr-eng

std::string to_bytes(std::uint32_t checksum) // lowest first
{
	std::string bytes;
	for (int shift = 0; shift < 32; shift += 8)
		bytes.push_back(static_cast<char>(checksum >> shift & 0xFF));
	return bytes;
}

}

void make_latin_files(const std::filesystem::path& data)
{
	const common::FileReadBuffer file(tesseract_data);
	const std::string letters(file.contents());
	const auto checksum = static_cast<std::uint32_t>(crc32_z(0, reinterpret_cast<const Bytef*>(letters.data()), letters.size()));
	for (const Language& language : languages) {
		const std::filesystem::path folder = data / language.folder;
		make_if_changed(folder / "latin_made_from.txt", ASIAN_OCR_MAKER_SOURCES + ("\n" + std::to_string(checksum)), [&] {
			write_file(folder / "latin.ocr", letters + to_bytes(checksum));
			write_file(folder / "eng.qlex", "Words as in latin.ocr\n");
			write_file(folder / "nop.qlex", "");
		});
	}
}

}
