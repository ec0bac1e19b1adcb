#pragma once

#include "page/step_run.hpp"

namespace ocr {

// Puts the zones of the page into reading order, and all lines with them.
void order_text_zones(const StepRun& run);

}
