#include "sample_engine/fast_recognizers.hpp"

#include "foundation/util/paths.hpp"
#include "recognition/features/gabor_block_extractor.hpp"
#include "sample_engine/clustered_dictionary.hpp"
#include "sample_engine/languages.hpp"
#include "serialization/engine_file.hpp"
#include "serialization/model_file_writer.hpp"
#include "serialization/resource_loader.hpp"

#include <iostream>
#include <utility>

namespace sample {

namespace {

// Also when this program is newer: it may make other clusters.
bool is_up_to_date(const std::filesystem::path& clusters, const std::filesystem::path& characters)
{
	if (!std::filesystem::exists(clusters))
		return false;
	const auto made = std::filesystem::last_write_time(clusters);
	return made > std::filesystem::last_write_time(characters) && made > std::filesystem::last_write_time(common::get_executable_path());
}

}

std::shared_ptr<ocr::SingleCharRecognizerWithClustering> make_fast_recognizer(
	std::shared_ptr<ocr::SingleCharRecognizerFromFeatureVec> accurate_recognizer)
{
	auto recognizer = std::make_shared<ocr::SingleCharRecognizerWithClustering>();
	recognizer->feature_dico = "clusters.bin";
	for (std::int32_t i = 0; i < accurate_recognizer->get_nb_languages(); ++i)
		recognizer->languages.push_back(accurate_recognizer->get_nth_language(i));
	recognizer->nb_alternates = 20;
	recognizer->extractor = std::make_shared<ocr::FeatureExtractorWithPCA>();
	recognizer->extractor->sub_extractor = std::make_shared<ocr::GaborFeatureExtractorInlinedByBlock>();
	recognizer->sub_single_char_recognizer = std::move(accurate_recognizer);
	recognizer->number_candidates_first_pass = 40;
	recognizer->accurate_first_pass = true;
	recognizer->max_fast_distance = 40000;
	recognizer->max_nb_searched_clusters = -1;
	return recognizer;
}

void make_fast_recognizers(const std::filesystem::path& data)
{
	for (const Language& language : languages) {
		const std::filesystem::path folder = data / language.folder;
		if (!is_up_to_date(folder / "clusters.bin", folder / "characters.bin")) {
			std::cerr << "Clustered dictionary: " << language.folder << std::endl;
			ocr::FeatureTreeWithClustering clusters =
				make_clustered_dictionary(*common::load_ressource_by_extension<ocr::FeatureTree>(folder / "characters.bin"));
			common::write_ressource_file(folder / "clusters.bin", clusters);
		}
		common::write_engine_file(folder / "recognizer_fast.bin",
			make_fast_recognizer(std::dynamic_pointer_cast<ocr::SingleCharRecognizerFromFeatureVec>(
				common::load_engine_file(folder / "recognizer.bin", {}))));
	}
}

}
