#include "segmentation/slanted_type.hpp"

#include "foundation/text/utf8.hpp"
#include "segmentation/asian/atom_extraction.hpp"
#include "tests/support/text_page.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace {

using common::BasicImage;

BasicImage draw_line(std::u16string_view text, double slant) // in columns a row
{
	test_support::TextPage page(900, 80);
	page.write({std::u16string(text)}, {20, 10}, {.font = "Ume Mincho"});
	const BasicImage upright = page.make_bitonal();
	BasicImage slanted(80, 900, common::ImageKind::bitonal);
	for (std::int32_t y = 0; y < 80; ++y) {
		const auto shift = static_cast<std::int32_t>(std::lround(slant * (80 - y)));
		for (std::int32_t x = shift; x < 900; ++x)
			slanted.set_pixel(x, y, upright.get_pixel(x - shift, y));
	}
	return slanted;
}

bool is_changed(const BasicImage& line)
{
	common::Pool<ocr_asian::AsianBasicSegmentedAtom> atoms;
	const ocr_asian::AtomList ids = extract_atoms(line, atoms);
	const auto old_atoms = atoms;
	straighten_slanted_type(atoms, ids, line.get_width());
	return std::ranges::any_of(ids, [&](std::int32_t id) { return atoms[id].box != old_atoms[id].box; });
}

TEST(SlantedType, IsToldFromStrokesThatLean)
{
	for (const std::u16string_view text : {u"オペレーティングシステム", u"ランダムアクセスファイル", u"朝早く起きて窓を開けると庭の木"})
		EXPECT_FALSE(is_changed(draw_line(text, 0.0))) << common::encode_utf8(text);
	EXPECT_TRUE(is_changed(draw_line(u"朝早く起きて窓を開けると庭の木", 0.25)));
}

}
