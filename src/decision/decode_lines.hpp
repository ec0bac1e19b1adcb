#pragma once

#include <cstdint>

namespace common {
class ProgressMonitor;
}

namespace ocr {

class BasicOCRResult;
struct DecisionEngineParts;
struct DecisionEngineSettings;

// Chooses among the readings of the first result: the best one of each place becomes the first.
// `nb_decoded_lines` grows by the lines that were decoded one at a time.
void decode_lines(BasicOCRResult& result, const DecisionEngineParts& parts, const DecisionEngineSettings& settings,
	common::ProgressMonitor& monitor, std::int32_t& nb_decoded_lines);

}
