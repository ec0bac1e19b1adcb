#pragma once

#include "recognition/recognizers/clustering_recognizer.hpp"

#include <filesystem>
#include <memory>

namespace sample {

// Finds the characters that a glyph may be with clusters.bin and lets the other recogniser choose among them.
std::shared_ptr<ocr::SingleCharRecognizerWithClustering> make_fast_recognizer(
	std::shared_ptr<ocr::SingleCharRecognizerFromFeatureVec> accurate_recognizer);

// For each language, beside recognizer.bin: clusters.bin, made of the models in characters.bin when these are newer, and
// recognizer_fast.bin.
void make_fast_recognizers(const std::filesystem::path& data);

}
