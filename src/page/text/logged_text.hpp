#pragma once

#include <cstdint>
#include <iosfwd>

namespace ocr {

class OCRResult;

// Texts in a log. Nothing is asked of the result unless the log is open.

struct LoggedLine
{
	const OCRResult& result;
	std::int32_t line = -1;
	bool with_id = true;
};

struct LoggedZone
{
	const OCRResult& result;
	std::int32_t zone = -1;
};

std::ostream& operator<<(std::ostream& out, const LoggedLine& line); // 7 -- its text
std::ostream& operator<<(std::ostream& out, const LoggedZone& zone); // its text, line by line

}
