#include "sample_engine/glyph_samples.hpp"

#include "foundation/image/basic_image.hpp"
#include "recognition/features/gabor_block_extractor.hpp"
#include "sample_engine/damaged_print.hpp"
#include "sample_engine/glyphs.hpp"
#include "sample_engine/parallel.hpp"

#include <algorithm>
#include <array>
#include <random>

namespace sample {

namespace {

enum class Damage
{
	none,
	spread, // by a pixel, as a copier does it
	faded,  // so that strokes break
	specks
};

// One way in which a glyph gets onto a page
struct Print
{
	int pixels_per_em; // at 300 dpi, 42 are 10 points
	Damage damage;
	int nb_blurs;
	double ink; // that turns black; 1: as much as the damaged glyph has
};

constexpr Print prints[] = {
	{56, Damage::none, 1, 0.85},
	{42, Damage::none, 0, 1.0},
	{42, Damage::none, 2, 1.5},
	{42, Damage::spread, 1, 1.0},
	{42, Damage::faded, 2, 0.9},
	{42, Damage::specks, 1, 1.1},
	{34, Damage::none, 1, 1.4},
	{34, Damage::none, 2, 0.8},
	{34, Damage::spread, 1, 1.1},
	{20, Damage::none, 1, 1.1},
};

common::BasicImage add_white_border(const common::BasicImage& image)
{
	constexpr std::int32_t border = 4;
	common::BasicImage framed(image.get_height() + 2 * border, image.get_width() + 2 * border, common::ImageKind::grey);
	framed.clear_to_white();
	for (std::int32_t y = 0; y < image.get_height(); ++y)
		std::copy_n(image.get_row(y), image.get_width(), framed.get_row(y + border) + border);
	return framed;
}

void add_specks(common::BasicImage& image, std::mt19937& random)
{
	constexpr int nb_specks = 2;
	constexpr int largest = 26; // pixels
	for (int i = 0; i < nb_specks; ++i) {
		const auto x = static_cast<std::int32_t>(random() % static_cast<unsigned>(image.get_width()));
		const auto y = static_cast<std::int32_t>(random() % static_cast<unsigned>(image.get_height()));
		add_speck(image, {x, y}, 2 + static_cast<int>(random() % largest), random);
	}
}

common::BasicImage damage(const common::BasicImage& image, Damage kind, std::mt19937& random)
{
	common::BasicImage damaged = kind == Damage::spread ? spread_ink(image) : image;
	if (kind == Damage::faded)
		fade_in_places(damaged, random);
	if (kind == Damage::specks)
		add_specks(damaged, random);
	return damaged;
}

// From which coverage on pixels have to be black, so that there are as many as the ink is worth.
int find_min_coverage(const common::BasicImage& image, double ink)
{
	constexpr int full = 255;
	std::array<int, full + 1> counts{};
	double wanted = 0.0;
	for (std::int32_t y = 0; y < image.get_height(); ++y)
		for (std::int32_t x = 0; x < image.get_width(); ++x) {
			const int coverage = full - image.get_row(y)[x];
			++counts[static_cast<std::size_t>(coverage)];
			wanted += ink * coverage / full;
		}
	int coverage = full;
	for (double nb_black = counts.back(); coverage > 1 && nb_black < wanted;)
		nb_black += counts[static_cast<std::size_t>(--coverage)];
	return coverage;
}

class Sampler
{
public:
	Sampler() { extractor.init_ressources({}); }

	void print(Glyph glyph, const Print& print, std::mt19937& random, CharacterSamples& samples)
	{
		glyph.image = damage(add_white_border(glyph.image), print.damage, random);
		for (int i = 0; i < print.nb_blurs; ++i)
			glyph.image = blur(glyph.image);
		const common::BasicImage bitonal = make_bitonal(glyph, find_min_coverage(glyph.image, print.ink));
		if (bitonal.get_type() != common::ImageKind::none)
			add_sample(bitonal, samples);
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
		std::mt19937 random(static_cast<unsigned>(block));
		for (const Font& font : fonts) {
			GlyphRenderer renderer(font, prints[0].pixels_per_em);
			for (const Print& print : prints) {
				renderer.set_size(print.pixels_per_em);
				for (std::size_t i = block * block_size; i < end; ++i) {
					const auto& [character, is_rotated] = all[i].character = characters[i];
					if (renderer.has_glyph(character))
						sampler.print(renderer.render(character, is_rotated ? TextFlow::columns : TextFlow::lines), print, random, all[i]);
				}
			}
		}
	});
	std::erase_if(all, [](const CharacterSamples& samples) { return samples.samples.empty(); });
	return all;
}

}
