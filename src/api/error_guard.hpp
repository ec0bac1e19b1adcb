#pragma once

#include "api/handles.hpp"

namespace api {

// For the exception that is being handled: its text becomes the last error, the answer is its own code or `code`.
int record_failure(EngineHandle* handle, int code) noexcept;

// No exception leaves an export. `body` answers the return code.
template <class Body>
int run_guarded(EngineHandle* handle, int code, Body body) noexcept
{
	try {
		return body();
	} catch (...) {
		return record_failure(handle, code);
	}
}

// For exports that answer a value and have no code for a failure.
template <class Answer, class Body>
Answer run_or(Answer answer_of_failure, Body body) noexcept
{
	try {
		return body();
	} catch (...) {
		return answer_of_failure;
	}
}

}
