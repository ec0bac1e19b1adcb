#include "foundation/image/boxed_image.hpp"
#include "foundation/image/preprocessed_images.hpp"
#include "foundation/platform/prepro_library.hpp"
#include "tests/support/text_page.hpp"

#include <benchmark/benchmark.h>

namespace {

// A4 at 300 dpi.
const common::BasicImage& get_page()
{
	static const common::BasicImage page = [] {
		test_support::TextPage text;
		text.fill(test_support::sample_text(common::LanguageTag::JAPANESE));
		return text.get_image();
	}();
	return page;
}

common::BasicImage cut_bitonal(const common::Box& box)
{
	common::BasicImage cut{common::BoxedImage(get_page(), box)};
	cut.binarize(128);
	return cut;
}

template <class Image, class... Arguments>
void process(benchmark::State& state, const common::BasicImage& source, Arguments... arguments)
{
	const common::PreproFunctionTable& functions = common::load_prepro_library();
	for (auto _ : state)
		benchmark::DoNotOptimize(Image(source, functions, arguments...));
}

void binarize_page(benchmark::State& state)
{
	process<ocr::BinarizedImage>(state, get_page(), ocr::BinarizationParameters{.contrast = 40, .threshold = 128, .smooth = 248});
}

void deskew_page(benchmark::State& state)
{
	process<ocr::DeskewedImage>(state, test_support::scan(get_page(), 2.0));
}

void despeckle_cell(benchmark::State& state)
{
	process<ocr::DespeckledImage>(state, cut_bitonal({250, 250, 200, 200}), 5);
}

void remove_rules_of_line(benchmark::State& state)
{
	process<ocr::LineRemovalImage>(state, cut_bitonal({2280, 260, 200, 200}), true, false, 60);
}

BENCHMARK(binarize_page)->Unit(benchmark::kMillisecond);
BENCHMARK(deskew_page)->Unit(benchmark::kMillisecond);
BENCHMARK(despeckle_cell)->Unit(benchmark::kMicrosecond);
BENCHMARK(remove_rules_of_line)->Unit(benchmark::kMicrosecond);

}
