#pragma once

#include <string>

namespace api {

// Empty when there is no memory for the text.
inline void set_error_text(std::string& last_error, const char* text) noexcept
{
	try {
		last_error = text;
	} catch (...) {
		last_error.clear();
	}
}

}
