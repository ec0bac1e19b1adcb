#pragma once

#include "results/interfaces/ocr_engine.hpp"
#include "results/interfaces/single_char_recognizer.hpp"
#include "results/ocr_result.hpp"
#include "serialization/archive.hpp"

#include <array>
#include <filesystem>
#include <memory>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

namespace tests {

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

}
