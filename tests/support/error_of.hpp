#pragma once

#include <stdexcept>
#include <string>

namespace test_support {

// The text that the call throws.
template <class Call>
std::string error_of(Call call)
{
	try {
		call();
	} catch (const std::runtime_error& error) {
		return error.what();
	}
	return "no error";
}

}
