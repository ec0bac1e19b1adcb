#pragma once

#include "sample_engine/languages.hpp"
#include "search/models/bigrams.hpp"

#include <filesystem>

namespace sample {

// Japanese does better with the counted table: kana that differ by a mark alone are told apart by their shares.
constexpr bool uses_smoothed_bigrams(common::LanguageTag language)
{
	return language != common::LanguageTag::JAPANESE;
}

// The counted texts are about one subject. This table says less about pairs that they seldom have, and something about those that
// they lack.
ocr::Bigrams smooth_bigrams(const ocr::Bigrams& counted, common::LanguageTag language);

void make_smoothed_bigrams(const std::filesystem::path& data); // smoothed_bigrams.bin out of each bigrams.bin

}
