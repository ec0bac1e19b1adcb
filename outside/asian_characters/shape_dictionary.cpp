#include "shape_dictionary.hpp"

#include "checksum.hpp"
#include "foundation/util/low_values.hpp"
#include "foundation/util/wide_vectors.hpp"

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <utility>

namespace {

constexpr std::string_view beginning = "shapes 2"; // of a file. The first code with twins and the glyphs follow

using RoughShape = std::array<std::uint8_t, 64>;

RoughShape make_rough(const GlyphShape& shape)
{
	constexpr std::size_t nb_together = std::tuple_size_v<GlyphShape> / std::tuple_size_v<RoughShape>;
	RoughShape rough{};
	for (std::size_t i = 0; i < rough.size(); ++i) {
		std::size_t sum = 0;
		for (std::size_t j = 0; j < nb_together; ++j)
			sum += shape[i * nb_together + j];
		rough[i] = static_cast<std::uint8_t>(sum / nb_together);
	}
	return rough;
}

WITH_WIDE_VECTORS void measure_differences(
	const RoughShape& shape, const RoughShape* known_shapes, std::uint16_t* differences, std::size_t count)
{
	for (std::size_t i = 0; i < count; ++i) {
		std::int32_t difference = 0;
		for (std::size_t j = 0; j < shape.size(); ++j)
			difference += std::abs(shape[j] - known_shapes[i][j]);
		differences[i] = static_cast<std::uint16_t>(difference);
	}
}

WITH_WIDE_VECTORS std::size_t count_below(std::uint16_t limit, const std::uint16_t* differences, std::size_t count)
{
	std::uint32_t nb_below = 0;
	for (std::size_t i = 0; i < count; ++i)
		nb_below += differences[i] < limit ? 1 : 0;
	return nb_below;
}

// Below it are the glyphs that are worth an exact look, some 100.
std::uint16_t find_limit(const std::vector<std::uint16_t>& differences)
{
	constexpr std::size_t nb_wanted = 100;
	constexpr std::uint16_t step = 16;
	std::uint16_t too_low = 0;
	std::uint16_t limit = 255 * std::tuple_size_v<RoughShape> / step + 1; // in steps
	while (limit - too_low > 1) {
		const auto middle = static_cast<std::uint16_t>((too_low + limit) / 2);
		const bool is_enough = count_below(static_cast<std::uint16_t>(middle * step), differences.data(), differences.size()) >= nb_wanted;
		(is_enough ? limit : too_low) = middle;
	}
	return static_cast<std::uint16_t>(limit * step);
}

// The glyphs of a large dictionary lie far apart in memory. It takes less time to fetch all than one after the other.
void fetch(const GlyphShape& shape)
{
	constexpr std::size_t cache_line = 64;
	for (std::size_t i = 0; i < shape.size(); i += cache_line)
		__builtin_prefetch(shape.data() + i);
}

std::uint16_t read_number(std::span<const std::uint8_t> bytes)
{
	return static_cast<std::uint16_t>(bytes[0] | bytes[1] << 8);
}

void write_number(std::uint16_t number, std::vector<std::uint8_t>& file)
{
	file.push_back(static_cast<std::uint8_t>(number));
	file.push_back(static_cast<std::uint8_t>(number >> 8));
}

}

ShapeDictionary::ShapeDictionary(std::vector<KnownGlyph> known_glyphs, std::uint16_t its_first_with_twins) :
	first_with_twins(its_first_with_twins), glyphs(std::move(known_glyphs)), rough_shapes(glyphs.size())
{
	std::ranges::transform(glyphs, rough_shapes.begin(), [](const KnownGlyph& glyph) { return make_rough(glyph.shape); });
}

std::vector<ShapeMatch> ShapeDictionary::find_nearest(const GlyphShape& shape, std::size_t count) const
{
	const RoughShape rough = make_rough(shape);
	std::vector<std::uint16_t> differences(rough_shapes.size());
	measure_differences(rough, rough_shapes.data(), differences.data(), differences.size());
	const std::uint16_t limit = find_limit(differences);

	std::vector<const KnownGlyph*> similar;
	common::for_each_below(limit, differences, [&](std::size_t i) {
		fetch(glyphs[i].shape);
		similar.push_back(&glyphs[i]);
	});
	std::vector<ShapeMatch> matches;
	matches.reserve(similar.size());
	for (const KnownGlyph* glyph : similar)
		matches.push_back({.difference = get_difference(shape, glyph->shape), .code = glyph->code});
	const auto end = matches.begin() + static_cast<std::ptrdiff_t>(std::min(count, matches.size()));
	std::ranges::partial_sort(matches, end, {}, &ShapeMatch::difference);
	matches.erase(end, matches.end());
	return matches;
}

std::optional<ShapeDictionary> ShapeDictionary::read(std::span<const std::uint8_t> file)
{
	constexpr std::size_t glyph_size = sizeof(KnownGlyph::code) + sizeof(KnownGlyph::shape);
	constexpr std::size_t header_size = beginning.size() + sizeof(first_with_twins);
	const std::optional<std::size_t> size = find_content_size(std::as_bytes(file));
	if (!size || *size < header_size || !std::equal(beginning.begin(), beginning.end(), file.begin()))
		return std::nullopt;
	const std::uint16_t first_with_twins = read_number(file.subspan(beginning.size()));
	file = file.subspan(header_size, *size - header_size);
	std::vector<KnownGlyph> glyphs(file.size() / glyph_size);
	for (KnownGlyph& glyph : glyphs) {
		glyph.code = read_number(file);
		std::ranges::copy(file.subspan(2, glyph.shape.size()), glyph.shape.begin());
		file = file.subspan(glyph_size);
	}
	return ShapeDictionary(std::move(glyphs), first_with_twins);
}

std::vector<std::uint8_t> ShapeDictionary::write() const
{
	std::vector<std::uint8_t> file(beginning.begin(), beginning.end());
	write_number(first_with_twins, file);
	for (const KnownGlyph& glyph : glyphs) {
		write_number(glyph.code, file);
		file.insert(file.end(), glyph.shape.begin(), glyph.shape.end());
	}
	const Checksum checksum = compute_checksum(std::as_bytes(std::span(file)));
	file.insert(file.end(), checksum.begin(), checksum.end());
	return file;
}
