#include "recognition/features/gabor_block_extractor.hpp"
#include "recognition/features/gabor_block_kernel.hpp"
#include "sample_engine/glyphs.hpp"

#include <benchmark/benchmark.h>

namespace {

common::BasicImage make_glyph()
{
	return sample::make_bitonal(sample::GlyphRenderer(sample::find_font("Noto Serif JP"), 42).render(u'龍'));
}

void normalise_glyph(benchmark::State& state)
{
	const common::BasicImage glyph = make_glyph();
	for (auto _ : state)
		benchmark::DoNotOptimize(ocr::make_gabor_input_image(glyph, nullptr));
}
BENCHMARK(normalise_glyph);

void filter_all_windows(benchmark::State& state)
{
	common::Image64_64 glyph = ocr::make_gabor_input_image(make_glyph(), nullptr).image;
	glyph.threshold(128);
	for (auto _ : state) {
		const ocr::WhitePixels white = ocr::find_white_pixels(glyph);
		for (std::int32_t x = -10; x <= 38; x += 12)
			for (std::int32_t y = -10; y <= 38; y += 12) {
				ocr::GaborResponses<std::int32_t> responses{};
				ocr::gabor_block_responses(white, responses, x, y);
				benchmark::DoNotOptimize(responses);
			}
	}
}
BENCHMARK(filter_all_windows);

void extract_features(benchmark::State& state)
{
	const common::BasicImage glyph = make_glyph();
	ocr::GaborFeatureExtractorInlinedByBlock extractor;
	extractor.init_ressources({});
	std::vector<std::int32_t> features;
	for (auto _ : state)
		extractor.extract_int_features(glyph, features, nullptr);
}
BENCHMARK(extract_features);

}
