#pragma once

#include "foundation/util/text_error.hpp"

#include <string>

namespace test_support {

// The text that the call throws.
template <class Call>
std::string error_of(Call call)
{
	try {
		call();
	} catch (const common::TextError& error) {
		return error.what();
	}
	return "no error";
}

}
