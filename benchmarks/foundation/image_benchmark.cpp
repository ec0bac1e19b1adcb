#include "foundation/image/boxed_image.hpp"
#include "foundation/image/image_conversion.hpp"
#include "foundation/image/image_drawing.hpp"
#include "foundation/image/image_measurements.hpp"
#include "foundation/image/resampling.hpp"
#include "tests/support/text_page.hpp"

#include <benchmark/benchmark.h>

namespace {

using common::BasicImage;

// A4 with about 1,600 characters.
const test_support::TextPage& get_page()
{
	static const test_support::TextPage page = [] {
		test_support::TextPage filled;
		filled.fill(test_support::sample_text(common::LanguageTag::JAPANESE));
		return filled;
	}();
	return page;
}

// 50 x 50 pixels with the middle of a glyph.
BasicImage make_glyph()
{
	const BasicImage page = get_page().make_bitonal();
	const common::Box ink = common::to_double(get_page().get_glyphs().at(3).ink);
	return BasicImage(common::BoxedImage(page, {ink.left + 50, ink.top + 50, ink.left, ink.top}));
}

// Runs measure(image) for each iteration.
template <class Measure>
void run(benchmark::State& state, const BasicImage& image, Measure measure)
{
	for (auto _ : state)
		benchmark::DoNotOptimize(measure(image));
}

void binarize_page(benchmark::State& state)
{
	BasicImage bitonal;
	run(state, get_page().get_image(), [&](const BasicImage& page) {
		BasicImage wrapped(page.get_data(), page.get_width(), page.get_height(), page.get_width(), common::ImageKind::grey, 300, 300);
		wrapped.binarize(128);
		return wrapped.get_data()[0];
	});
}
BENCHMARK(binarize_page)->Unit(benchmark::kMillisecond);

void grey_from_bitonal_page(benchmark::State& state)
{
	BasicImage grey;
	run(state, get_page().make_bitonal(), [&](const BasicImage& page) {
		grey.grey_from_bitonal(page);
		return grey.get_data()[0];
	});
}
BENCHMARK(grey_from_bitonal_page)->Unit(benchmark::kMillisecond);

void copy_page_view(benchmark::State& state)
{
	run(state, get_page().make_bitonal(), [](const BasicImage& page) { return BasicImage(common::BoxedImage(page, {2400, 3400, 5, 3})); });
}
BENCHMARK(copy_page_view)->Unit(benchmark::kMillisecond);

void rotate_page(benchmark::State& state)
{
	run(state, get_page().make_bitonal(), [](const BasicImage& page) { return common::rotate_90_clockwise(page); });
}
BENCHMARK(rotate_page)->Unit(benchmark::kMillisecond);

void scale_page(benchmark::State& state)
{
	run(state, get_page().get_image(), [](const BasicImage& page) { return common::scale_image(page, 1653, 2339); });
}
BENCHMARK(scale_page)->Unit(benchmark::kMillisecond);

void count_black_pixels_of_glyph(benchmark::State& state)
{
	run(state, make_glyph(), [](const BasicImage& glyph) { return common::count_black_pixels(glyph); });
}
BENCHMARK(count_black_pixels_of_glyph);

void moments_of_glyph(benchmark::State& state)
{
	run(state, make_glyph(), [](const BasicImage& glyph) { return common::compute_black_pixel_moments(glyph); });
}
BENCHMARK(moments_of_glyph);

void paste_glyph(benchmark::State& state)
{
	BasicImage line(60, 2000, common::ImageKind::bitonal);
	run(state, make_glyph(), [&](const BasicImage& glyph) {
		common::paste_bitonal_or(line, glyph, {1003, 3});
		return line.get_data()[0];
	});
}
BENCHMARK(paste_glyph);

void vertical_cut_of_glyph(benchmark::State& state)
{
	run(state, make_glyph(), [](const BasicImage& glyph) { return common::find_best_vertical_cut(glyph, 25, 15); });
}
BENCHMARK(vertical_cut_of_glyph);

}
