#include "foundation/text/font_faces.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

namespace {

const std::filesystem::path noto_cjk = "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc";

TEST(FontFacesTest, FindsAFaceByItsNames)
{
	common::FontFaceCache cache;
	FT_Face korean = cache.find_face(noto_cjk, u"Noto Sans CJK KR", u"Regular");
	ASSERT_NE(korean, nullptr);
	EXPECT_EQ(korean->num_faces, 10);
	EXPECT_EQ(korean->face_index & 0xffff, 1);
	EXPECT_TRUE(cache.has_glyph(u'\uac00', korean));
	EXPECT_FALSE(cache.has_glyph(u'\ue000', korean));

	EXPECT_EQ(cache.find_face(noto_cjk, u"Noto Sans CJK KR", u""), korean); // opened once
	EXPECT_EQ(cache.find_face(noto_cjk, u"", u"")->face_index & 0xffff, 0);
	EXPECT_EQ(cache.find_face(noto_cjk, u"Noto Sans CJK KR", u"Heavy"), nullptr);
}

TEST(FontFacesTest, NamesTheFontThatCannotBeLoaded)
{
	common::FontFaceCache cache;
	for (const std::string path : {"/missing/font.ttf", "/proc/self/exe"})
		EXPECT_EQ(test_support::error_of([&] { cache.find_face(path, u"", u""); }), "Could not load the font: " + path);
}

}
