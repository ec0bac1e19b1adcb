#pragma once

#include "results/interfaces/enumerations.hpp"

namespace sample {

struct Language
{
	const char* folder; // of its files, in that of the sample data
	common::LanguageTag tag;
};

inline constexpr Language languages[] = {
	{"ja", common::LanguageTag::JAPANESE},
	{"zh-hans", common::LanguageTag::SCHINESE},
	{"zh-hant", common::LanguageTag::TCHINESE},
	{"ko", common::LanguageTag::KOREAN},
};

}
