#pragma once

#include "foundation/image/basic_image.hpp"
#include "foundation/image/boxed_image.hpp"
#include "foundation/image/image_measurements.hpp"
#include "foundation/util/progress_monitors.hpp"
#include "results/interfaces/text_segmentor.hpp"
#include "results/single_blob_result.hpp"
#include "segmentation/segmented_text.hpp"
#include "tests/support/stand_in_recognizer.hpp"

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <vector>

// Pages whose characters are black blocks, and the parts of an engine that read them. A block of 40 x 40 pixels is an "a",
// one pixel less makes a "b" and so on up to "z".
namespace block_page {

constexpr std::int32_t block_size = 40;
constexpr std::int32_t block_pitch = 50; // along the line
constexpr std::int32_t line_pitch = 100;
constexpr std::int32_t margin = 25;

struct Cell
{
	std::int32_t line = 0;
	std::int32_t place = 0;

	common::Box box(common::TextDirection direction) const
	{
		const std::int32_t along = margin + place * block_pitch;
		const std::int32_t across = margin + line * line_pitch;
		const bool is_vertical = direction == common::TextDirection::vertical;
		const double left = is_vertical ? across : along;
		const double top = is_vertical ? along : across;
		return {left + block_size, top + block_size, left, top};
	}
};

// Columns run from left to right here.
inline common::BasicImage draw(const std::vector<std::string>& lines, common::TextDirection direction = common::TextDirection::horizontal)
{
	common::BasicImage page(1000, 1000, common::ImageKind::bitonal);
	for (std::int32_t line = 0; line < static_cast<std::int32_t>(lines.size()); ++line) {
		const std::string& text = lines[static_cast<std::size_t>(line)];
		for (std::int32_t place = 0; place < static_cast<std::int32_t>(text.size()); ++place) {
			const char character = text[static_cast<std::size_t>(place)];
			if (character == ' ')
				continue;
			const common::PixelBox box = common::to_int32(Cell{line, place}.box(direction));
			std::int32_t nb_missing = character - 'a';
			for (std::int32_t y = box.top + 1; y < box.bottom; ++y) {
				for (std::int32_t x = box.left; x < box.right; ++x)
					page.set_pixel(x, y, x > box.left && x + 1 < box.right && nb_missing-- > 0 ? 0 : 1);
			}
			for (std::int32_t x = box.left; x < box.right; ++x)
				page.set_pixel(x, box.top, 1);
		}
	}
	return page;
}

// A page with one rule.
class BlockText : public ocr_asian::AsianBasicSegmentedText
{
public:
	std::int32_t get_first_bar() const override { return 0; }
	std::int32_t get_next_bar(std::int32_t /*bar*/) const override { return -1; }
	common::Box get_bar_box(std::int32_t /*bar*/) const override { return {300, 303, 10, 300}; }
	common::StraightLine get_straight_line(std::int32_t /*bar*/) const override { return {}; }
};

class BlockSegmentor : public common::TextSegmentor
{
public:
	std::shared_ptr<common::TextSegmentor> clone() const override { return std::make_shared<BlockSegmentor>(*this); }
	std::shared_ptr<common::RessourcesManager> create_ressources_manager() const override
	{
		return std::make_shared<common::RessourcesManager>();
	}
	void attach_ressources(const std::vector<std::filesystem::path>& /*search_path*/, common::RessourcesManager& /*manager*/) override {}

	common::SegmentedText& segment(const common::Image* grey_image, const common::Image& binarized_image, common::LanguageTag /*language*/,
		const ocr::UserDefinedZones* /*user_zones*/, common::ProgressMonitor& monitor, ocr::MetaData& /*metadata*/) override
	{
		monitor.set_progress(50.0);
		text.clear_segmented_text();
		text.binarized_image = &binarized_image;
		text.grey_image = grey_image;
		text.text_direction = direction;
		for (std::int32_t line = 0; line < 9; ++line)
			add_line(line, binarized_image);
		return text;
	}

	void set_debug_log_directory(const std::filesystem::path& directory) override { debug_directory = directory; }
	void set_text_direction(common::TextDirection new_direction) override { direction = new_direction; }
	void set_despeckle_parameters(std::int32_t /*min_distance*/, std::int32_t max_pixels) override { max_speck = max_pixels; }
	void set_lines_removal(bool horizontal, bool vertical) override { removes_rules = horizontal && vertical; }
	void set_whole_pages(bool whole_pages) override { reads_whole_pages = whole_pages; }

	BlockText text;
	common::TextDirection direction = common::TextDirection::horizontal;
	std::filesystem::path debug_directory;
	std::int32_t max_speck = 0;
	bool removes_rules = false;
	bool begins_with_dropcap = false;
	bool reads_whole_pages = false;

private:
	void add_line(std::int32_t line, const common::Image& page)
	{
		ocr_asian::AsianBasicSegmentedLine record;
		std::int32_t last_word = -1;
		std::int32_t last_blob = -1;
		for (std::int32_t place = 0; place < 18; ++place) {
			const common::Box box = Cell{line, place}.box(direction);
			if (box.right > page.get_width() || box.bottom > page.get_height() ||
				common::count_black_pixels(common::BoxedImage(page, box)) == 0) {
				last_blob = -1;
				continue;
			}
			const std::int32_t blob = add_blob(page, box);
			if (last_blob != -1) {
				text.blobs[static_cast<std::size_t>(last_blob)].next_blob = blob;
				ocr_asian::AsianBasicSegmentedWord& word = text.words[static_cast<std::size_t>(last_word)];
				word.box = united(word.box, box);
			} else {
				const auto word = static_cast<std::int32_t>(text.words.size());
				text.words.push_back({.first_blob = blob, .box = box});
				(last_word == -1 ? record.first_word : text.words[static_cast<std::size_t>(last_word)].next_word) = word;
				last_word = word;
			}
			record.box = record.image_box = record.box.right == 0.0 ? box : united(record.box, box);
			last_blob = blob;
		}
		if (record.first_word == -1)
			return;
		record.dropcap_line = begins_with_dropcap && line == 0;
		if (!text.lines.empty())
			text.lines.back().next_line = static_cast<std::int32_t>(text.lines.size());
		text.lines.push_back(record);
	}

	std::int32_t add_blob(const common::Image& page, const common::Box& box)
	{
		const std::int32_t atom = text.atoms.add({.box = box, .image = common::BasicImage(common::BoxedImage(page, box))});
		text.blobs.push_back({.atoms = {atom}, .box = box});
		return static_cast<std::int32_t>(text.blobs.size() - 1);
	}
};

class BlockRecognizer : public test_support::StandInRecognizer<>
{
public:
	std::shared_ptr<ocr::SingleCharRecognizer> clone_single_char() const override { return std::make_shared<BlockRecognizer>(*this); }
	const ocr::SingleBlobResult& answer_to(const common::Image& image) override
	{
		answer.alternatives.clear();
		const std::int32_t nb_missing = block_size * block_size - common::count_black_pixels(image);
		if (nb_missing >= 0 && nb_missing < 26) {
			const auto character = static_cast<char16_t>(first_character + nb_missing);
			if (const auto special = special_answers.find(character); special != special_answers.end())
				answer.alternatives = special->second;
			else
				answer.alternatives.push_back({.proba = 0.95, .value = std::u16string(1, character)});
		}
		return answer;
	}

	std::int32_t get_nb_languages() const override { return static_cast<std::int32_t>(languages.size()); }
	common::LanguageTag get_nth_language(std::int32_t n) const override { return languages[static_cast<std::size_t>(n)]; }
	void set_character_set(const CharacterSet& set) override { characters = set; }
	CharacterSet get_default_character_set() const override { return default_characters; }
	void set_latin_ressources(const std::shared_ptr<const common::ZORVRessources>& /*ressources*/) override {}
	void set_auto_init_latin_ressources(bool /*auto_init*/) override {}
	void set_debug_log_directory(const std::filesystem::path& directory) override { debug_directory = directory; }

	std::vector<common::LanguageTag> languages = {common::LanguageTag::ENGLISH, common::LanguageTag::SCHINESE};
	char16_t first_character = u'a';
	std::map<char16_t, std::vector<ocr::SingleCharAlternative>> special_answers; // in place of the character
	CharacterSet characters{true};
	CharacterSet default_characters{true};
	std::filesystem::path debug_directory;

private:
	ocr::BasicSingleBlobResult answer; // each one replaces the last, as callers expect
};

}
