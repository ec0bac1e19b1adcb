#pragma once

#include "foundation/util/metadata.hpp"
#include "foundation/util/progress_monitors.hpp"
#include "results/interfaces/text_segmentor.hpp"

namespace test_support {

inline common::SegmentedText& segment(
	common::TextSegmentor& segmentor, const common::Image& image, common::LanguageTag language = common::LanguageTag::JAPANESE)
{
	common::DummyProgressMonitor monitor;
	ocr::MetaData metadata;
	return segmentor.segment(nullptr, image, language, nullptr, monitor, metadata);
}

}
