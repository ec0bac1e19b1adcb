#pragma once

#include "results/interfaces/single_char_recognizer.hpp"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <vector>

namespace test_support {

// Needs no resources and knows no language. A test's recogniser adds what it answers.
template <class Interface = ocr::SingleCharRecognizer>
class StandInRecognizer : public Interface
{
public:
	virtual const ocr::SingleBlobResult& answer_to(const common::Image& cell) = 0;

	const ocr::SingleBlobResult& recognize_from_image(const common::Image& cell, common::ProgressMonitor& /*monitor*/,
		ocr::MetaData& /*metadata*/, bool /*accept_rotated*/, const std::vector<ocr::RotatableChar>* /*chars_to_try*/,
		common::BoxEndsInside* /*box_ends_inside*/) override
	{
		return answer_to(cell);
	}
	std::shared_ptr<common::RessourcesManager> create_ressources_manager() const override
	{
		return std::make_shared<common::RessourcesManager>();
	}
	void attach_ressources(const std::vector<std::filesystem::path>& /*search_path*/, common::RessourcesManager& /*manager*/) override {}
	std::int32_t get_nb_languages() const override { return 0; }
	common::LanguageTag get_nth_language(std::int32_t /*n*/) const override { return common::LanguageTag::NOLANGUAGE; }
	void set_text_direction(common::TextDirection /*direction*/) override {}
};

}
