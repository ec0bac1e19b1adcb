#pragma once

#include "foundation/image/basic_image.hpp"
#include "foundation/image/box.hpp"
#include "foundation/platform/function_table.hpp"
#include "foundation/platform/zorv_library.hpp"

#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>
#include <string>
#include <vector>

namespace test_support {

struct LatinLetter
{
	common::PixelBox box{};
	std::vector<std::u16string> readings{}; // best first
	std::vector<std::uint8_t> scores{};
};

struct LatinLine
{
	std::u16string text{}; // with a blank between words
	std::vector<LatinLetter> letters{};
};

// Our own library for lines of Latin text, asked as a host's adapter does. It is unloaded with this object.
class LatinLines
{
	common::shared_library library{"uzorvocr16.dll"};

public:
	explicit LatinLines(const std::filesystem::path& latin_file, const std::filesystem::path& lexicon_file = {}) :
		functions(open()), ocr(load_ocr(latin_file)), lexicon(functions.zorvD_load_lex(lexicons, lexicon_file.c_str()))
	{
		functions.zorvD_set_env_ocr(engine, ocr);
		functions.zorvD_set_env_lex(engine, lexicons, lexicon);
	}
	~LatinLines()
	{
		functions.zorvD_destroy_zorv(engine);
		functions.zorvD_destroy_lex(lexicons, lexicon);
		functions.zorvD_free_vexalex(lexicons);
		functions.zorvD_destroy_ocr(ocr);
	}
	LatinLines(const LatinLines&) = delete;
	LatinLines& operator=(const LatinLines&) = delete;

	LatinLine read(const common::BasicImage& image) const { return read(engine, image, {image.get_width(), image.get_height(), 0, 0}); }

	// Without letters when it fails; then `error` says why.
	LatinLine read(ZorvEngine* reader, const common::BasicImage& image, const common::PixelBox& box) const
	{
		set_image(reader, image);
		functions.zorv_set_clear_all_zones(reader);
		std::uint16_t zone = 0;
		functions.zorv_set_add_zone(reader, 0, 0, &zone);
		std::uint16_t number = 0;
		functions.zorv_set_add_line_in_zone(reader, zone, &number);
		const auto to_16_bits = [](std::int32_t coordinate) { return static_cast<std::uint16_t>(coordinate); };
		functions.zorv_set_add_box_in_line(
			reader, number, to_16_bits(box.left), to_16_bits(box.right), to_16_bits(box.top), to_16_bits(box.bottom), 0);
		ZorvOutput* output = nullptr;
		if (functions.zorvOcr(reader, &output) != 0)
			return {};
		LatinLine line = get_line(reader);
		functions.zorvFreeOnlyOutput(reader, output);
		return line;
	}

	std::string error; // the last one
	common::ZorvFunctionTable functions;
	ZorvOcr* ocr; // null when the file can't be read
	ZorvLexiconLibrary* lexicons = functions.zorvD_load_vexalex("vexalex.dll", 0);
	ZorvLexicon* lexicon; // null without a file
	ZorvEngine* engine = functions.zorvD_create_zorv(write_error, &error);

private:
	static std::int32_t write_error(void* context, std::int32_t owner, std::uint32_t severity, std::uint32_t code)
	{
		*static_cast<std::string*>(context) =
			"owner " + std::to_string(owner) + " severity " + std::to_string(severity) + " code " + std::to_string(code);
		return 0;
	}

	common::ZorvFunctionTable open()
	{
		library.open();
		return common::find_functions<common::ZorvFunctionTable>(library);
	}

	ZorvOcr* load_ocr(const std::filesystem::path& file)
	{
		const auto open_file = [](const char* path) { return std::fopen(path, "rb"); };
		const auto read_file = [](std::FILE* from, void* buffer, std::int32_t size) {
			return std::fread(buffer, 1, static_cast<std::size_t>(size), from);
		};
		return functions.zorvD_load_ocr(file.c_str(), open_file, std::fclose, read_file, write_error, &error);
	}

	struct Rows
	{
		const common::BasicImage& image;
		std::int32_t next = 0;
	};

	void set_image(ZorvEngine* reader, const common::BasicImage& image) const
	{
		const auto read_row = [](void* context, std::int32_t request, std::uint8_t* row) -> std::int32_t {
			Rows& rows = *static_cast<Rows*>(context);
			rows.next = request == 0 ? 0 : rows.next;
			if (rows.next >= rows.image.get_height())
				return -1;
			std::copy_n(
				rows.image.get_row(rows.next++), rows.image.get_width() * (rows.image.get_type() == common::ImageKind::grey ? 1 : 3), row);
			return 0;
		};
		Rows rows = {image};
		if (image.get_type() == common::ImageKind::bitonal)
			functions.zorv_set_image(reader, image.get_data(), image.get_width(), image.get_height(), image.get_bytes_per_line());
		else if (image.get_type() == common::ImageKind::grey)
			functions.zorv_set_image_grey(reader, read_row, &rows, image.get_width(), image.get_height());
		else
			functions.zorv_set_image_color(reader, read_row, &rows, image.get_width(), image.get_height());
	}

	LatinLine get_line(ZorvEngine* reader) const
	{
		LatinLine line;
		const std::int32_t number = functions.zorv_get_zone_first_child(reader, functions.zorv_get_zone_first(reader));
		for (std::int32_t word = number < 0 ? -1 : functions.zorv_get_line_first_word(reader, number); word >= 0;
			 word = functions.zorv_get_word_next_in_line(reader, word)) {
			if (!line.text.empty())
				line.text += u' ';
			for (std::int32_t blob = functions.zorv_get_word_first_blob(reader, word); blob >= 0;
				 blob = functions.zorv_get_blob_next_in_word(reader, blob)) {
				line.letters.push_back(get_letter(reader, blob));
				line.text += line.letters.back().readings.front();
			}
		}
		return line;
	}

	LatinLetter get_letter(ZorvEngine* reader, std::int32_t blob) const
	{
		LatinLetter letter;
		common::PixelBox& box = letter.box;
		functions.zorv_get_blob_coordinates(reader, blob, &box.left, &box.right, &box.top, &box.bottom);
		const auto number = static_cast<std::uint16_t>(blob);
		for (std::int32_t i = 0; i < functions.zorv_read_nbr_alternatives(reader, number); ++i) {
			std::array<char16_t, 32> text{};
			std::uint8_t score = 0;
			functions.zorv_read_alternative(reader, number, static_cast<std::uint16_t>(i), text.data(), &score);
			letter.readings.emplace_back(text.data());
			letter.scores.push_back(score);
		}
		return letter;
	}
};

}
