#include "page/text/graphic_zones.hpp"

#include "page/text_zone_creator.hpp"
#include "page/zones.hpp"
#include "tests/page/page_of_lines.hpp"

#include <tuple>

namespace {

using namespace test_support;
using common::Box;

// From the left to the right, then from the top to the bottom.
std::vector<Box> clean_up(const std::vector<Box>& pictures, const std::vector<LineOfText>& texts = {})
{
	PageOfLines page(texts);
	for (auto picture = pictures.rbegin(); picture != pictures.rend(); ++picture)
		add_first_zone(page, {.coordinates = *picture, .zone_type = ocr::ZoneTypeEnum::ZONE_GRAPHIC});
	const common::BasicImage image(3508, 2480, common::ImageKind::bitonal);
	const ocr::TextZoneCreator step;
	ocr::merge_graphic_and_text_zones({page, image, step});
	EXPECT_EQ(page.find_broken_link(), "");
	std::vector<Box> left;
	for (const std::int32_t zone : page.graphic_zones_of(0)) {
		left.push_back(page.get_zone_coordinates(zone));
		EXPECT_NE(page.get_zone_shape(zone), nullptr);
	}
	std::ranges::sort(left, {}, [](const Box& box) { return std::tuple(box.left, box.top); });
	return left;
}

TEST(GraphicZonesTest, PicturesThatBelongTogetherBecomeOne)
{
	const Box picture = box_at(100, 100, 300, 300);
	const Box far_away = box_at(1500, 1500, 300, 300);
	struct Case
	{
		const char* what;
		std::vector<Box> pictures;
		std::vector<LineOfText> texts;
		std::vector<Box> expected;
	};
	for (const Case& c : {
			 Case{"none", {}, {}, {}},
			 Case{"one", {picture}, {}, {picture}},
			 Case{"a speck alone on its page", {box_at(100, 100, 0, 0)}, {}, {box_at(100, 100, 0, 0)}},
			 Case{"one that passes the page's edge", {box_at(2400, 100, 300, 300)}, {}, {}},
			 Case{"twice the same", {picture, picture, far_away}, {}, {picture, far_away}},
			 Case{"one in another", {box_at(100, 100, 100, 100), picture}, {}, {picture}},
			 Case{"a small one alone", {picture, box_at(500, 100, 48, 300)}, {}, {picture}},
			 Case{"not so small", {picture, box_at(600, 100, 49, 300)}, {}, {picture, box_at(600, 100, 49, 300)}},
			 Case{"a small one at another", {picture, box_at(440, 100, 48, 300)}, {}, {box_at(100, 100, 388, 300)}},
			 Case{"near ones", {picture, box_at(470, 430, 300, 300)}, {}, {box_at(100, 100, 670, 630)}},
			 Case{"farther ones", {picture, box_at(470.5, 430, 300, 300)}, {}, {picture, box_at(470.5, 430, 300, 300)}},
			 Case{"text between them", {picture, box_at(460, 100, 300, 300)}, {{u"text", box_at(410, 200, 40, 20)}},
				 {picture, box_at(460, 100, 300, 300)}},
			 Case{"text at the edge", {picture, box_at(460, 100, 300, 300)}, {{u"text", box_at(410, 80, 40, 20)}},
				 {box_at(100, 100, 660, 300)}},
			 Case{"a row", {picture, box_at(460, 100, 300, 300), box_at(820, 100, 300, 300)}, {}, {box_at(100, 100, 1020, 300)}},
		 })
		EXPECT_EQ(clean_up(c.pictures, c.texts), c.expected) << c.what;
}

TEST(GraphicZonesTest, OfManyPicturesThoseInTheUpperHalfAreJoinedFirst)
{
	// Text keeps the three from becoming one, and the middle one fits either of the others.
	const Box lower = box_at(100, 1770, 100, 100);
	const Box middle = box_at(100, 1620, 100, 100);
	const Box right = box_at(250, 1620, 100, 100);
	std::vector<Box> pictures = {lower};
	for (const double y : {100, 400, 700, 1000, 1900, 2200, 2500, 2800, 3100})
		pictures.push_back(box_at(1000, y, 100, 100));
	pictures.push_back(right);
	pictures.push_back(middle);
	const std::vector<Box> joined = clean_up(pictures, {{u"text", box_at(260, 1800, 80, 40)}});
	ASSERT_EQ(joined.size(), 11);
	EXPECT_EQ(joined[0], united(middle, right));
	EXPECT_EQ(joined[1], lower);
}

}
