#include "sample_engine/glyph_samples.hpp"

#include "foundation/image/basic_image.hpp"
#include "recognition/features/gabor_block_extractor.hpp"
#include "sample_engine/glyphs.hpp"
#include "sample_engine/parallel.hpp"

#include <algorithm>

namespace sample {

namespace {

constexpr int sizes[] = {34, 42, 56}; // 8 to 13 points at 300 dpi

// Blurred so often by about half a pixel, and black from so much ink on
struct Scan
{
	int nb_blurs;
	int min_coverage;
};
constexpr Scan scans[] = {{0, 128}, {1, 60}, {1, 150}, {2, 90}, {2, 170}};

common::BasicImage add_white_border(const common::BasicImage& image, std::int32_t border)
{
	common::BasicImage framed(image.get_height() + 2 * border, image.get_width() + 2 * border, common::ImageKind::grey);
	framed.clear_to_white();
	for (std::int32_t y = 0; y < image.get_height(); ++y)
		std::copy_n(image.get_row(y), image.get_width(), framed.get_row(y + border) + border);
	return framed;
}

// One pixel larger on each side
common::BasicImage blur(const common::BasicImage& image)
{
	const common::BasicImage framed = add_white_border(image, 2);
	common::BasicImage blurred(image.get_height() + 2, image.get_width() + 2, common::ImageKind::grey);
	for (std::int32_t y = 0; y < blurred.get_height(); ++y) {
		const std::uint8_t* above = framed.get_row(y);
		const std::uint8_t* middle = framed.get_row(y + 1);
		const std::uint8_t* below = framed.get_row(y + 2);
		const auto add_column = [&](std::int32_t x) { return above[x] + 2 * middle[x] + below[x]; };
		std::uint8_t* row = blurred.get_row(y);
		for (std::int32_t x = 0; x < blurred.get_width(); ++x)
			row[x] = static_cast<std::uint8_t>((add_column(x) + 2 * add_column(x + 1) + add_column(x + 2) + 8) / 16);
	}
	return blurred;
}

class Sampler
{
public:
	Sampler() { extractor.init_ressources({}); }

	void add_samples(const Glyph& glyph, CharacterSamples& samples)
	{
		Glyph scanned = glyph;
		int nb_blurs = 0;
		for (const Scan& scan : scans) {
			for (; nb_blurs < scan.nb_blurs; ++nb_blurs)
				scanned.image = blur(scanned.image);
			const common::BasicImage bitonal = make_bitonal(scanned, scan.min_coverage);
			if (bitonal.get_type() != common::ImageKind::none)
				add_sample(bitonal, samples);
		}
	}

private:
	void add_sample(const common::BasicImage& glyph, CharacterSamples& samples)
	{
		extractor.extract_int_features(glyph, features, nullptr);
		const double aspect = features.front();
		samples.min_aspect = samples.samples.empty() ? aspect : std::min(samples.min_aspect, aspect);
		samples.max_aspect = std::max(samples.max_aspect, aspect);
		Features& quarters = samples.samples.emplace_back();
		std::transform(features.begin(), features.end(), quarters.begin(),
			[](std::int32_t feature) { return static_cast<std::uint8_t>(std::min((feature + 2) / 4, 255)); });
	}

	ocr::GaborFeatureExtractorInlinedByBlock extractor;
	std::vector<std::int32_t> features;
};

}

std::vector<CharacterSamples> draw_samples(const std::vector<ocr::RotatableChar>& characters, const std::vector<Font>& fonts)
{
	constexpr std::size_t block_size = 128; // to open each font once for
	std::vector<CharacterSamples> all(characters.size());
	for_each_index((characters.size() + block_size - 1) / block_size, [&](std::size_t block) {
		Sampler sampler;
		const std::size_t end = std::min((block + 1) * block_size, characters.size());
		for (const Font& font : fonts) {
			GlyphRenderer renderer(font, sizes[0]);
			for (const int size : sizes) {
				renderer.set_size(size);
				for (std::size_t i = block * block_size; i < end; ++i) {
					all[i].character = characters[i];
					if (renderer.has_glyph(characters[i].unicode))
						sampler.add_samples(
							renderer.render(characters[i].unicode, characters[i].is_rotated ? TextFlow::columns : TextFlow::lines), all[i]);
				}
			}
		}
	});
	std::erase_if(all, [](const CharacterSamples& samples) { return samples.samples.empty(); });
	return all;
}

}
