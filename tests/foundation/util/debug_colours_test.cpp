#include "foundation/util/debug_colours.hpp"

#include <gtest/gtest.h>

namespace {

TEST(DebugColours, ComeInAFixedSequence)
{
	std::int32_t counter = 0;
	EXPECT_EQ(common::rgb_from_bytes(common::next_debug_colour(counter)), 0x789FF3u);
	EXPECT_EQ(counter, 1582);
	EXPECT_EQ(common::rgb_from_bytes(common::next_debug_colour(counter)), 0xC1F378u);
	EXPECT_EQ(common::rgb_from_bytes(common::next_debug_colour(counter)), 0xF378E9u);
}

TEST(DebugColours, AreDarkenedAndContrasted)
{
	const common::RgbColour colour = common::rgb_to_bytes(0xF378B5);
	EXPECT_EQ(common::rgb_from_bytes(common::darken_colour(colour)), 0x793C5Au);
	EXPECT_EQ(common::rgb_from_bytes(common::contrast_colour(common::rgb_to_bytes(0xF378FF))), 0xEF3701u);
	EXPECT_EQ(common::rgb_from_bytes(common::contrast_colour({})), 0x838383u);
}

}
