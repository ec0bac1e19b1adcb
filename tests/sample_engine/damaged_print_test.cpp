#include "sample_engine/damaged_print.hpp"
#include "tests/support/pictures.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <random>

namespace {

using common::BasicImage;

BasicImage make_grey(const test_support::Picture& picture)
{
	BasicImage grey;
	grey.grey_from_bitonal(test_support::make_bitonal(picture));
	return grey;
}

test_support::Picture to_picture(BasicImage grey)
{
	grey.binarize(127);
	return test_support::to_picture(grey);
}

TEST(DamagedPrintTest, InkSpreadsByAPixel)
{
	const BasicImage stroke = make_grey({".......", ".......", "..###..", ".......", "......."});
	EXPECT_EQ(to_picture(sample::spread_ink(stroke)), (test_support::Picture{".......", "..###..", ".#####.", "..###..", "......."}));
}

TEST(DamagedPrintTest, ASpeckBlackensSoManyMorePixels)
{
	BasicImage page = make_grey(test_support::Picture(20, std::string(20, '.')));
	page.get_row(10)[10] = 0;
	std::mt19937 random(1);
	sample::add_speck(page, {10, 10}, 9, random);
	EXPECT_EQ(std::count(page.get_data(), page.get_data() + std::ptrdiff_t{20} * page.get_bytes_per_line(), 0), 1 + 9);
}

}
