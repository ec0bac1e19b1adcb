#pragma once

#include "page/step_run.hpp"

namespace ocr {

// Both merge a text zone into one further down that goes on with it, and tell whether there was any.
bool merge_following_text_zones_if_needed(const StepRun& run);                      // one that begins below it
bool merge_following_text_zones_with_limited_overlap_if_needed(const StepRun& run); // one that its last, short lines run into

}
