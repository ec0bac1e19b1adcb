#include "foundation/util/low_values.hpp"

#include <gtest/gtest.h>

#include <cstdint>

namespace {

TEST(LowValues, AreFoundInWholeBlocksAndBehindThem)
{
	std::vector<std::uint16_t> values(100, 65535);
	values[0] = values[31] = values[64] = 7;
	values[40] = 8;
	values[99] = 0;
	std::vector<std::size_t> found;
	common::for_each_below(std::uint16_t{8}, values, [&](std::size_t i) { found.push_back(i); });
	EXPECT_EQ(found, (std::vector<std::size_t>{0, 31, 64, 99}));
}

}
