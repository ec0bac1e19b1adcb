#pragma once

#include "foundation/geometry/polygon.hpp"
#include "results/basic_ocr_result.hpp"
#include "results/interfaces/ocr_engine.hpp"
#include "results/interfaces/single_char_recognizer.hpp"
#include "serialization/archive.hpp"

#include <filesystem>
#include <limits>
#include <memory>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

namespace test_support {

struct SharedPart
{
	std::int32_t number = 0;
};

inline void fields(common::Archive& archive, SharedPart& part)
{
	archive("number", part.number);
}

// A loadable class with a field of every kind, seen through two interfaces.
class SampleEngine : public ocr::OCREngine, public ocr::SingleCharRecognizer
{
public:
	std::string get_class_name() const override { return "SampleEngine"; }
	std::shared_ptr<common::RessourcesManager> create_ressources_manager() const override
	{
		return std::make_shared<common::RessourcesManager>();
	}
	void attach_ressources(const std::vector<std::filesystem::path>& /*search_path*/, common::RessourcesManager& /*manager*/) override {}
	std::int32_t get_nb_languages() const override { return static_cast<std::int32_t>(languages.size()); }
	common::LanguageTag get_nth_language(std::int32_t n) const override { return languages.at(static_cast<std::size_t>(n)); }
	void set_text_direction(common::TextDirection /*direction*/) override {}
	std::shared_ptr<ocr::OCRResult> read(
		const common::Image& /*image*/, common::ProgressMonitor& /*monitor*/, ocr::MetaData& /*metadata*/) override
	{
		return nullptr;
	}
	const ocr::SingleBlobResult& recognize_from_image(const common::Image& /*image*/, common::ProgressMonitor& /*monitor*/,
		ocr::MetaData& /*metadata*/, bool /*accept_rotated*/, const std::vector<ocr::RotatableChar>* /*chars_to_try*/,
		common::BoxEndsInside* /*box_ends_inside*/) override
	{
		throw common::TextError("not an engine for real characters");
	}
	void set_character_set(const CharacterSet& /*characters*/) override {}
	CharacterSet get_default_character_set() const override { return CharacterSet(true); }
	void set_latin_ressources(const std::shared_ptr<const common::ZORVRessources>& /*ressources*/) override {}
	void set_auto_init_latin_ressources(bool /*auto_init*/) override {}
	void set_debug_log_directory(const std::filesystem::path& /*directory*/) override {}
	void set_print_debug_log(bool /*print*/) override {}

	std::string name;
	bool flag = false;
	std::uint8_t byte = 'a';
	std::int16_t small = 0;
	std::uint16_t small_unsigned = 0;
	char16_t character = u'?';
	std::int32_t number = 0;
	std::uint32_t positive = 0;
	std::int64_t large = 0;
	float ratio = 0.0F;
	double weight = 0.0;
	std::u16string wide_text;
	std::filesystem::path file;
	std::vector<common::LanguageTag> languages;
	std::vector<double> weights;
	std::vector<std::vector<std::int32_t>> tables;
	std::pair<std::string, bool> pair;
	std::unordered_map<std::int32_t, std::vector<std::int32_t>> map;
	std::shared_ptr<SharedPart> part;
	std::shared_ptr<std::vector<SharedPart>> parts;
	std::shared_ptr<ocr::OCREngine> engine;
	std::shared_ptr<ocr::SingleCharRecognizer> recognizer;
	std::vector<std::shared_ptr<ocr::OCREngine>> engines;
	std::shared_ptr<ocr::OCRResult> result;
};

inline void fields(common::Archive& archive, SampleEngine& engine)
{
	const std::uint32_t version = archive.version(2);
	archive("name", engine.name);
	archive("flag", engine.flag);
	archive("byte", engine.byte);
	archive("small", engine.small);
	archive("small_unsigned", engine.small_unsigned);
	archive("character", engine.character);
	archive("number", engine.number);
	archive("positive", engine.positive);
	archive("large", engine.large);
	archive("ratio", engine.ratio);
	archive("weight", engine.weight);
	if (version >= 2)
		archive("wide_text", engine.wide_text);
	archive("file", engine.file);
	archive("languages", engine.languages);
	archive("weights", engine.weights);
	archive("tables", engine.tables);
	archive("pair", engine.pair);
	archive("map", engine.map);
	archive("part", engine.part);
	archive("parts", engine.parts);
	archive("engine", engine.engine);
	archive("recognizer", engine.recognizer);
	archive("engines", engine.engines);
	archive("result", engine.result);
}

// One element of each kind
inline std::shared_ptr<ocr::BasicOCRResult> make_page()
{
	auto page = std::make_shared<ocr::BasicOCRResult>();
	page->blobs.add({.value = u"\uD55C"});
	page->words.add({.first_blob = 0});
	page->lines.add({.first_word = 0});
	page->cells.add({.first_line = 0});
	page->rows.add({.first_cell = 0});
	page->columns.add({});
	page->bars.add({});
	const common::Box box = {.right = 30, .bottom = 40, .left = 10, .top = 20};
	page->zones.add({.coordinates = box, .polygonal_boundary = std::make_shared<common::PolygonFromZorvSides>(box), .first_line = 0});
	page->first_zone = page->first_bar = 0;
	return page;
}

// Two engines, the inner one behind several fields of the outer.
inline std::shared_ptr<SampleEngine> make_graph()
{
	auto inner = std::make_shared<SampleEngine>();
	inner->name = "inner <&> \"one\"";
	inner->part = std::make_shared<SharedPart>(SharedPart{7});

	auto outer = std::make_shared<SampleEngine>();
	outer->name = "first line\nsecond line";
	outer->flag = true;
	outer->byte = '<';
	outer->small = -32768;
	outer->small_unsigned = 65535;
	outer->character = u'\u6F22';
	outer->number = std::numeric_limits<std::int32_t>::min();
	outer->positive = std::numeric_limits<std::uint32_t>::max();
	outer->large = std::numeric_limits<std::int64_t>::min();
	outer->ratio = 0.1F;
	outer->weight = 1.0 / 3.0;
	outer->wide_text = u"\uD55C\uAE00 & \u00E9";
	outer->file = "folder/\U00020BB7\u91CE\u5BB6.bin";
	outer->languages = {common::LanguageTag::JAPANESE, common::LanguageTag::KOREAN};
	outer->weights = {0.0, -1.5e-300, std::numeric_limits<double>::infinity()};
	outer->tables = {{1, 2}, {}, {3}};
	outer->pair = {"", true};
	outer->map = {{5, {1, 2, 3}}};
	outer->part = inner->part;
	outer->parts = std::make_shared<std::vector<SharedPart>>(std::vector<SharedPart>{{1}, {2}});
	outer->engine = inner;
	outer->recognizer = inner;
	outer->engines = {nullptr, inner, std::make_shared<SampleEngine>()};
	outer->result = make_page();
	return outer;
}

}
