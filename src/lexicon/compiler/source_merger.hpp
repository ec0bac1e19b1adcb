#pragma once

namespace lexicon {

// Joins two sources with the same rules and attributes. The words of each leaf come together, sorted and without repetition.
void merge_source_files(const char* attributes, const char* first_source, const char* second_source, const char* output);

}
