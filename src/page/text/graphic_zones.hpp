#pragma once

#include "page/step_run.hpp"

namespace ocr {

// Drops pictures within others and small ones that stand alone, and joins near ones unless text lies between them.
void merge_graphic_and_text_zones(const StepRun& run);

}
