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

// Our own library for lines of Latin text, asked as a host's adapter does.
class LatinLines
{
	common::shared_library library{"uzorvocr16.dll"};

public:
	LatinLines() : functions(open()) {}

	static std::int32_t write_error(void* context, std::int32_t owner, std::uint32_t severity, std::uint32_t code)
	{
		*static_cast<std::string*>(context) =
			"owner " + std::to_string(owner) + " severity " + std::to_string(severity) + " code " + std::to_string(code);
		return 0;
	}

	ZorvOcr* load_ocr(const std::filesystem::path& file, std::string& error) const
	{
		const auto open_file = [](const char* path) { return std::fopen(path, "rb"); };
		const auto read_file = [](std::FILE* from, void* buffer, std::int32_t size) {
			return std::fread(buffer, 1, static_cast<std::size_t>(size), from);
		};
		return functions.zorvD_load_ocr(file.c_str(), open_file, std::fclose, read_file, write_error, &error);
	}

	// A whole image, or a part of it. Answers what zorvOcr does.
	std::int32_t read(ZorvEngine* engine, const common::BasicImage& image, const common::PixelBox& box, LatinLine& line) const
	{
		line = {};
		set_image(engine, image);
		functions.zorv_set_clear_all_zones(engine);
		std::uint16_t zone = 0;
		functions.zorv_set_add_zone(engine, 0, 0, &zone);
		std::uint16_t number = 0;
		functions.zorv_set_add_line_in_zone(engine, zone, &number);
		const auto to_16_bits = [](std::int32_t coordinate) { return static_cast<std::uint16_t>(coordinate); };
		functions.zorv_set_add_box_in_line(
			engine, number, to_16_bits(box.left), to_16_bits(box.right), to_16_bits(box.top), to_16_bits(box.bottom), 0);
		ZorvOutput* output = nullptr;
		if (const std::int32_t error = functions.zorvOcr(engine, &output); error != 0)
			return error;
		line = get_line(engine);
		return functions.zorvFreeOnlyOutput(engine, output);
	}

	common::ZorvFunctionTable functions;

private:
	common::ZorvFunctionTable open()
	{
		library.open();
		return common::find_functions<common::ZorvFunctionTable>(library);
	}

	struct Rows
	{
		const common::BasicImage& image;
		std::int32_t next = 0;
	};

	void set_image(ZorvEngine* engine, const common::BasicImage& image) const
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
			functions.zorv_set_image(engine, image.get_data(), image.get_width(), image.get_height(), image.get_bytes_per_line());
		else if (image.get_type() == common::ImageKind::grey)
			functions.zorv_set_image_grey(engine, read_row, &rows, image.get_width(), image.get_height());
		else
			functions.zorv_set_image_color(engine, read_row, &rows, image.get_width(), image.get_height());
	}

	LatinLine get_line(ZorvEngine* engine) const
	{
		LatinLine line;
		const std::int32_t number = functions.zorv_get_zone_first_child(engine, functions.zorv_get_zone_first(engine));
		for (std::int32_t word = number < 0 ? -1 : functions.zorv_get_line_first_word(engine, number); word >= 0;
			 word = functions.zorv_get_word_next_in_line(engine, word)) {
			if (!line.text.empty())
				line.text += u' ';
			for (std::int32_t blob = functions.zorv_get_word_first_blob(engine, word); blob >= 0;
				 blob = functions.zorv_get_blob_next_in_word(engine, blob)) {
				line.letters.push_back(get_letter(engine, blob));
				line.text += line.letters.back().readings.front();
			}
		}
		return line;
	}

	LatinLetter get_letter(ZorvEngine* engine, std::int32_t blob) const
	{
		LatinLetter letter;
		common::PixelBox& box = letter.box;
		functions.zorv_get_blob_coordinates(engine, blob, &box.left, &box.right, &box.top, &box.bottom);
		const auto number = static_cast<std::uint16_t>(blob);
		for (std::int32_t i = 0; i < functions.zorv_read_nbr_alternatives(engine, number); ++i) {
			std::array<char16_t, 32> text{};
			std::uint8_t score = 0;
			functions.zorv_read_alternative(engine, number, static_cast<std::uint16_t>(i), text.data(), &score);
			letter.readings.emplace_back(text.data());
			letter.scores.push_back(score);
		}
		return letter;
	}
};

}
