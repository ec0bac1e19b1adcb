#pragma once

#include "decision/decision_engine.hpp"
#include "results/basic_ocr_result.hpp"
#include "results/interfaces/page_reconstructor.hpp"
#include "search/models/font_metrics.hpp"
#include "serialization/model_file_writer.hpp"
#include "tests/decision/block_page.hpp"
#include "tests/support/files.hpp"

namespace block_page {

// What the engine tells a page step.
class RecordingStep : public ocr::PageReconstructor
{
public:
	std::shared_ptr<ocr::PageReconstructor> clone() const override { return std::make_shared<RecordingStep>(*this); }
	std::shared_ptr<common::RessourcesManager> create_ressources_manager() const override
	{
		return std::make_shared<common::RessourcesManager>();
	}
	void attach_ressources(const std::vector<std::filesystem::path>& /*search_path*/, common::RessourcesManager& its_manager) override
	{
		manager = &its_manager;
	}
	void run(ocr::BasicOCRResult& result, const common::Image& /*binarized_image*/, common::LanguageTag its_language,
		common::ProgressMonitor& monitor, ocr::MetaData& /*metadata*/) override
	{
		monitor.set_progress(50.0);
		language = its_language;
		folder_of_run = get_debug_log_directory();
		bar = result.get_first_bar(result.get_first_page()) == -1 ? common::Box() : result.get_bar_coordinates(0);
		++nb_runs;
	}

	common::RessourcesManager* manager = nullptr;
	common::LanguageTag language = common::LanguageTag::NOLANGUAGE;
	std::filesystem::path folder_of_run;
	common::Box bar;
	int nb_runs = 0;
};

// An engine that reads pages of blocks. `folder` holds its resources.
struct BlockEngine
{
	BlockEngine()
	{
		ocr::AllFontMetrics metrics;
		common::write_ressource_file(folder.path / "font_metrics.bin", metrics);
		engine->settings.font_metrics_file_name = "font_metrics.bin";
		engine->parts.recognizer = recognizer;
		engine->parts.segmentor = segmentor;
	}

	void attach_ressources() { engine->init_ressources({folder.path}); }

	test_support::TemporaryFolder folder;
	std::shared_ptr<BlockRecognizer> recognizer = std::make_shared<BlockRecognizer>();
	std::shared_ptr<BlockSegmentor> segmentor = std::make_shared<BlockSegmentor>();
	std::shared_ptr<ocr::DecisionEngine> engine = std::make_shared<ocr::DecisionEngine>();
};

}
