#pragma once

#include <string>

namespace ocr {

class BasicOCRResult;
class Lexicon;

// A drop capital, or another line that belongs in front of the next one, becomes the beginning of that line's first word.
void join_flagged_lines(BasicOCRResult& result);

// Marks the lines whose last word goes on in the next line, as far as the list knows.
void mark_korean_word_continuations(BasicOCRResult& result, const Lexicon& lexicon);
bool is_korean_word_continuation(const std::u16string& last_word, const std::u16string& next_word, const Lexicon& lexicon);

}
