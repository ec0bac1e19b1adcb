#pragma once

#include "page/step_run.hpp"

#include <string>

namespace ocr {

// Merges text zones whose boxes overlap, unless an upright bar parts them or another zone lies between them.
void merge_overlapping_text_zones_if_needed(const StepRun& run, const std::string& log_name);

}
