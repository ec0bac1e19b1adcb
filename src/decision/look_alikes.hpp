#pragma once

namespace ocr {

class BasicOCRResult;

// Some katakana look like a kanji or hiragana. Their neighbours tell which one is meant; it is put first where it was among the
// alternatives.
void swap_look_alike_characters(BasicOCRResult& result);

}
