#pragma once

#include "decision/early_stop_builder.hpp"

#include <cstdint>
#include <memory>

namespace ocr {

class OCREngine;
class OCRResult;

// Starts from the reading of another engine: its characters are cells from the outset, beside those that grow.
class SeededEarlyStopOCRResultBuilder : public EarlyStopOCRResultBuilder
{
public:
	// The other engine reads the page here. `trust_sure_cells`: where its reading leaves no doubt, no cell is grown.
	SeededEarlyStopOCRResultBuilder(const FirstResultInput& builder_input, OCREngine& engine, bool trust_sure_cells);

protected:
	void seed_start_points(std::int32_t line_index, const Box& line_box) override;

	OCREngine& other_engine;
	bool trusts_sure_cells = false;
	std::shared_ptr<OCRResult> page_result; // of the other engine
	std::int32_t line_offset = 0;           // its line number less ours, as last found
};

}
