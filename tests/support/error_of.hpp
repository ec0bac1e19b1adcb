#pragma once

#include "foundation/util/text_error.hpp"

#include <string>

namespace test_support {

// The text that the call throws as an `Error`.
template <class Error = common::TextError, class Call>
std::string error_of(Call call)
{
	try {
		call();
	} catch (const Error& error) {
		return error.what();
	}
	return "no error";
}

}
