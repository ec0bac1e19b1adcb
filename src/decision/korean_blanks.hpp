#pragma once

namespace ocr {

class AllFontMetrics;
class BasicOCRResult;

// Parts Korean lines into words anew. Some characters of a word stand as far apart as others beside a blank, but once they are read, the
// fonts tell how much room any two leave between them.
void correct_korean_blanks(BasicOCRResult& result, const AllFontMetrics& font_metrics);

}
