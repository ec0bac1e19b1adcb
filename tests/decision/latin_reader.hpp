#pragma once

#include "results/interfaces/ocr_engine.hpp"
#include "tests/results/page_builder.hpp"

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

// Stands in for the engine that reads doubtful characters again.
class LatinReader : public ocr::OCREngine
{
public:
	using Answer = std::function<void(ocr::BasicOCRResult& result, const common::Image& image)>;

	explicit LatinReader(Answer its_answer) : answer(std::move(its_answer)) {}
	explicit LatinReader(std::u16string text, double proba = 0.9) :
		answer([text = std::move(text), proba](ocr::BasicOCRResult& result, const common::Image& /*image*/) {
			page_builder::add_text_zone(result, {text});
			for (std::int32_t blob = 0; blob < result.blobs.size(); ++blob)
				result.set_blob_local_proba(blob, proba);
		})
	{}

	std::shared_ptr<common::RessourcesManager> create_ressources_manager() const override
	{
		return std::make_shared<common::RessourcesManager>();
	}
	void attach_ressources(const std::vector<std::filesystem::path>& /*search_path*/, common::RessourcesManager& /*manager*/) override {}
	std::int32_t get_nb_languages() const override { return 0; }
	common::LanguageTag get_nth_language(std::int32_t /*n*/) const override { return common::LanguageTag::NOLANGUAGE; }
	void set_text_direction(common::TextDirection /*direction*/) override {}
	void set_debug_log_directory(const std::filesystem::path& directory) override { debug_directory = directory; }
	void set_print_debug_log(bool print) override { prints_debug_log = print; }
	std::shared_ptr<ocr::OCREngine> clone() const override { return std::make_shared<LatinReader>(*this); }

	std::shared_ptr<ocr::OCRResult> read(
		const common::Image& image, common::ProgressMonitor& /*monitor*/, ocr::MetaData& /*metadata*/) override
	{
		auto result = std::make_shared<ocr::BasicOCRResult>();
		answer(*result, image);
		return result;
	}

	Answer answer;
	std::filesystem::path debug_directory;
	bool prints_debug_log = false;
};
