#include "foundation/image/boxed_image.hpp"
#include "foundation/image/image_files.hpp"
#include "foundation/image/image_measurements.hpp"
#include "tests/support/files.hpp"
#include "tests/support/pictures.hpp"
#include "tests/support/text_page.hpp"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using namespace test_support;
using common::BasicImage;
using common::BoxedImage;
using common::ImageKind;

TEST(ImageMeasurementsTest, AWhiteImageHasNothingToMeasure)
{
	const BasicImage white(5, 100, ImageKind::bitonal);
	EXPECT_EQ(common::count_black_pixels(white), 0);
	EXPECT_FALSE(common::find_black_bounding_box(white));
	EXPECT_FALSE(common::find_black_column_range(white));
	EXPECT_FALSE(common::find_black_row_range(white));
	EXPECT_EQ(common::compute_black_pixel_moments(white).sigma_x, 0.0);
}

TEST(ImageMeasurementsTest, OnePixelHasAPlaceAndASpread)
{
	BasicImage image(20, 90, ImageKind::bitonal);
	image.set_pixel(5, 7, 1);
	EXPECT_EQ(common::find_black_bounding_box(image), (common::Box{6, 8, 5, 7}));
	const common::BlackPixelMoments moments = common::compute_black_pixel_moments(image);
	EXPECT_EQ(moments.mean_x, 5.0);
	EXPECT_EQ(moments.mean_y, 7.0);
	EXPECT_EQ(moments.sigma_x, 0.25);
	EXPECT_EQ(moments.sigma_y, 0.25);
}

TEST(ImageMeasurementsTest, ViewsAreMeasuredPixelByPixel)
{
	const BasicImage page = make_random_bitonal(40, 1700);
	for (const auto& [left, width] : {std::pair{3, 50}, {0, 1700}, {63, 64}, {70, 129}}) {
		const BoxedImage view(page, {static_cast<double>(left + width), 31, static_cast<double>(left), 2});
		double count = 0;
		double sum = 0;
		double squares = 0;
		std::vector<std::int32_t> columns(static_cast<std::size_t>(width));
		for (std::int32_t y = 0; y < 29; ++y)
			for (std::int32_t x = 0; x < width; ++x)
				if (view.get_pixel(x, y) != 0) {
					++columns[static_cast<std::size_t>(x)];
					++count;
					sum += x;
					squares += x * x;
				}
		EXPECT_EQ(common::count_black_pixels(view), count);
		EXPECT_EQ(common::column_black_counts(view), columns);
		const common::BlackPixelMoments moments = common::compute_black_pixel_moments(view);
		EXPECT_DOUBLE_EQ(moments.mean_x, sum / count);
		EXPECT_NEAR(moments.sigma_x, std::sqrt(squares / count - sum / count * sum / count) + 0.25, 1e-9);
		EXPECT_NEAR(moments.mean_y, 14.0, 2.0);
	}
}

TEST(ImageMeasurementsTest, OnlyZeroIsBlackInAGreyImage)
{
	BasicImage grey(3, 3, ImageKind::grey);
	grey.set_pixel(1, 1, 1);
	EXPECT_EQ(common::count_black_pixels(grey), 8);
}

TEST(ImageMeasurementsTest, FindsTheInkOfEachGlyphOnAPage)
{
	TextPage text(800, 300);
	text.fill(sample_text(common::LanguageTag::JAPANESE), {}, 50);
	const BasicImage page = text.make_bitonal();
	std::int32_t nb_black = 0;
	for (const PlacedGlyph& glyph : text.get_glyphs()) {
		const BoxedImage view(page, common::to_double(glyph.ink));
		const std::optional<common::Box> ink = common::find_black_bounding_box(view);
		ASSERT_TRUE(ink);
		EXPECT_EQ(*ink, (common::Box{static_cast<double>(glyph.ink.width()), static_cast<double>(glyph.ink.height()), 0, 0}));
		EXPECT_EQ(common::find_black_row_range(view)->end, glyph.ink.height());
		EXPECT_EQ(common::find_black_column_range(view)->end, glyph.ink.width());
		nb_black += common::count_black_pixels(view);
	}
	EXPECT_EQ(nb_black, common::count_black_pixels(page));
}

// Each place tells how many black pixels a cut behind that row, or column, would part.
BasicImage make_joints(const std::vector<int>& joints, bool has_rows)
{
	constexpr int max_joints = 4;
	const auto nb_places = static_cast<std::int32_t>(joints.size());
	BasicImage image(
		has_rows ? nb_places + 1 : max_joints * nb_places, has_rows ? max_joints * nb_places : nb_places + 1, ImageKind::bitonal);
	for (std::int32_t place = 0; place < nb_places; ++place)
		for (std::int32_t joint = 0; joint < joints[static_cast<std::size_t>(place)]; ++joint)
			for (const std::int32_t along : {place, place + 1}) {
				const std::int32_t across = max_joints * place + joint;
				image.set_pixel(has_rows ? across : along, has_rows ? along : across, 1);
			}
	return image;
}

TEST(ImageCutsTest, TheFewestJointsWin)
{
	const struct
	{
		std::vector<int> joints;
		int centre;
		int range;
		int cut;
	} cases[] = {
		{{4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 1, 4, 4, 4, 4, 4, 4}, 10, 5, 12},
		{{4, 4, 4, 4, 4, 4, 4, 4}, 3, 2, 3}, // the nearest of equal ones
		{{4, 1, 4, 4, 4, 1, 4, 4}, 3, 3, 5}, // the later one when both are as near
		{{0, 1, 1, 1, 1, 1, 1, 1}, 5, 1, 0}, // goes on while nothing is worse
		{{0, 1, 2, 1, 1, 1, 1, 1}, 5, 1, 5}, // stops at the first that is worse
		{{2, 3}, 7, 100, 0},
		{{}, 5, 3, 5},
	};
	for (const auto& expected : cases) {
		EXPECT_EQ(common::find_best_horizontal_cut(make_joints(expected.joints, true), expected.centre, expected.range), expected.cut);
		EXPECT_EQ(common::find_best_vertical_cut(make_joints(expected.joints, false), expected.centre, expected.range), expected.cut);
	}
}

TEST(ImageCutsTest, GreyImagesAreCutWhereTheyAreBright)
{
	BasicImage image(12, 12, ImageKind::grey);
	for (std::int32_t i = 0; i < 12; ++i) {
		image.set_pixel(i, 7, 200);
		image.set_pixel(3, i, 250);
	}
	EXPECT_EQ(common::find_best_horizontal_cut(image, 9, 4), 7);
	EXPECT_EQ(common::find_best_vertical_cut(image, 1, 4), 2);
}

TEST(ImageCutsTest, TheDebugImageShowsTheCosts)
{
	const TemporaryFolder folder;
	const std::filesystem::path path = folder.path / "cut.png";
	const BasicImage image = make_joints({2, 4, 3, 4}, true);
	common::find_best_horizontal_cut(image, 2, 1, path);
	const BasicImage drawn = common::load_image_file(path);
	EXPECT_EQ(drawn.get_width(), 2 * image.get_width());
	EXPECT_EQ(drawn.get_pixel(image.get_width() + 3, 2), 1u);
	EXPECT_EQ(drawn.get_pixel(image.get_width() + 4, 2), 0u);
}

}
