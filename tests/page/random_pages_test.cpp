#include "page/compliance_enforcer.hpp"
#include "page/ocr_line_filter.hpp"
#include "page/table_creator.hpp"
#include "page/text_zone_creator.hpp"
#include "page/zones.hpp"
#include "tests/page/page_of_lines.hpp"

#include <gtest/gtest.h>

#include <iostream>
#include <random>
#include <sstream>

namespace {

using namespace test_support;

// Pages that no segmentation should give: boxes beside the page, empty and equal ones, zones without lines, slanted bars.
class RandomPages
{
public:
	explicit RandomPages(std::uint32_t seed) : random(seed) {}

	std::unique_ptr<PageOfLines> make()
	{
		std::vector<LineOfText> lines;
		for (int i = pick(30); i > 0; --i)
			lines.push_back({make_text(), lines.empty() || pick(10) > 0 ? make_box() : lines.back().box});
		std::vector<common::StraightLine> rules;
		for (int i = pick(2) * pick(20); i > 0; --i)
			rules.push_back(make_rule());
		auto page = std::make_unique<PageOfLines>(lines, rules, static_cast<common::TextDirection>(pick(4)));
		for (int i = pick(4); i > 0; --i) {
			const common::Box box = make_box();
			add_first_zone(*page,
				{.coordinates = box,
					.polygonal_boundary = pick(2) == 0 ? ocr::make_zone_shape(box) : nullptr,
					.zone_type = pick(2) == 0 ? ocr::ZoneTypeEnum::ZONE_GRAPHIC : ocr::ZoneTypeEnum::ZONE_TEXT});
		}
		return page;
	}

private:
	int pick(int end) { return std::uniform_int_distribution(0, end - 1)(random); }
	double place(int length) { return pick(20) == 0 ? pick(4 * length) - 2 * length : pick(10) * length / 10; }

	std::u16string_view make_text()
	{
		constexpr std::u16string_view text = u"一二三 five 6.7| 八九十";
		const int begin = pick(10);
		return text.substr(static_cast<std::size_t>(begin), static_cast<std::size_t>(pick(10)));
	}

	common::Box make_box()
	{
		const common::Box box = box_at(place(2480), place(3508), pick(8) == 0 ? 0 : 30 * pick(20), pick(8) == 0 ? 0 : 20 * pick(4));
		return moved(box, pick(3), pick(3));
	}

	common::StraightLine make_rule()
	{
		const common::BasicPoint<std::int32_t> start{static_cast<std::int32_t>(place(2480)), static_cast<std::int32_t>(place(3508))};
		const int length = 100 * pick(20);
		const int slant = pick(5) == 0 ? pick(2 * length + 1) - length : pick(9) - 4;
		const common::BasicPoint<std::int32_t> end = {start.x + length, start.y + slant};
		const common::BasicPoint<std::int32_t> lower_end = {start.x + slant, start.y + length};
		return rule(start, pick(2) == 0 ? end : lower_end, pick(8) - 1);
	}

	std::mt19937 random;
};

std::size_t count_characters(const ocr::OCRResult& page)
{
	std::size_t nb_characters = 0;
	for (std::int32_t line = page.get_first_line_in_page(0); line >= 0; line = page.get_next_line_in_page(line)) {
		for (const std::int32_t word : page.words_of(line))
			nb_characters += page.get_word_text(word).size();
	}
	return nb_characters;
}

TEST(RandomPagesTest, EveryStepLeavesASoundPageAndAllText)
{
	std::ostringstream warnings;
	std::streambuf* const standard_error = std::cerr.rdbuf(warnings.rdbuf());
	ocr::TableCreator tables;
	ocr::OCRLineFilter filter;
	filter.maxCost_ = 0.5;
	filter.averageOCRFactor_ = 1.0;
	filter.min_weight_at_begining_or_end_of_line = 0.1;
	ocr::TextZoneCreator text_zones;
	ocr::ComplianceEnforcer compliance;
	for (std::uint32_t seed = 0; seed < 10000 && !HasFailure(); ++seed) {
		SCOPED_TRACE(seed);
		const std::unique_ptr<PageOfLines> page = RandomPages(seed).make();
		run_step(filter, *page);
		const std::size_t nb_characters = count_characters(*page);
		for (ocr::PageReconstructor* step : std::initializer_list<ocr::PageReconstructor*>{&tables, &text_zones, &compliance}) {
			run_step(*step, *page);
			EXPECT_EQ(count_characters(*page), nb_characters) << step->get_class_name();
		}
	}
	std::cerr.rdbuf(standard_error);
}

}
