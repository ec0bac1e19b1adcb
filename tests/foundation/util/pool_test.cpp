#include "foundation/util/pool.hpp"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

std::vector<std::int32_t> add_several(common::Pool<std::string>& pool, std::size_t count)
{
	std::vector<std::int32_t> ids(count);
	for (std::int32_t& id : ids)
		id = pool.add("element");
	return ids;
}

TEST(PoolTest, TakesTheLastFreedIdFirst)
{
	common::Pool<std::string> pool;
	EXPECT_EQ(add_several(pool, 5), (std::vector<std::int32_t>{0, 1, 2, 3, 4}));

	pool.remove(1);
	pool.remove(3);
	EXPECT_EQ(pool.size(), 3);
	EXPECT_EQ(pool[3], "");
	EXPECT_EQ(add_several(pool, 3), (std::vector<std::int32_t>{3, 1, 5}));
}

TEST(PoolTest, ReusesItsSlotsFromTheLastOneAfterClear)
{
	common::Pool<std::string> pool;
	add_several(pool, 5);
	pool.clear();
	EXPECT_EQ(pool.size(), 0);
	EXPECT_EQ(pool[2], "");
	EXPECT_EQ(add_several(pool, 6), (std::vector<std::int32_t>{4, 3, 2, 1, 0, 5}));
}

TEST(PoolTest, IgnoresIdsThatAreNotInUse)
{
	common::Pool<std::string> pool;
	add_several(pool, 2);
	for (const std::int32_t id : {1, 1, -1, 2})
		pool.remove(id);
	EXPECT_EQ(pool.size(), 1);
	EXPECT_EQ(add_several(pool, 2), (std::vector<std::int32_t>{1, 2}));
}

}
