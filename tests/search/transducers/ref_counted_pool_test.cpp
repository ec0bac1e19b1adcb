#include "search/transducers/ref_counted_pool.hpp"

#include <gtest/gtest.h>

#include <memory>
#include <utility>

namespace {

struct Tag;
using Handle = common::RefCountedID<Tag>;

TEST(RefCountedPool, ComparesHandlesByTheirElements)
{
	common::RefCountedPool<Tag, int> pool;
	const Handle seven = pool.make_handle(7, 1);
	const Handle other_seven = pool.make_handle(7, 1);
	const Handle eight = pool.make_handle(8, 1); // of the same hash
	EXPECT_EQ(seven, other_seven);
	EXPECT_FALSE(seven == eight);
	EXPECT_FALSE(seven == Handle());
	EXPECT_EQ(Handle(), Handle());
}

TEST(RefCountedPool, FreesAnElementWithItsLastHandle)
{
	common::RefCountedPool<Tag, std::shared_ptr<int>> pool;
	const auto element = std::make_shared<int>(1);
	Handle handle = pool.make_handle(element);
	Handle copy = handle;
	Handle& alias = copy;
	copy = alias;
	handle = Handle();
	EXPECT_EQ(element.use_count(), 2);
	handle = std::move(copy);
	copy = handle;
	EXPECT_EQ(element.use_count(), 2);
	handle = copy = Handle();
	EXPECT_EQ(element.use_count(), 1);
}

TEST(RefCountedPool, TakesTheSlotFreedLastFirst)
{
	common::RefCountedPool<Tag, int> pool;
	Handle first = pool.make_handle(1);
	Handle second = pool.make_handle(2);
	const int* const first_place = &pool[first];
	const int* const second_place = &pool[second];
	second = Handle();
	first = Handle();
	first = pool.make_handle(3);
	second = pool.make_handle(4);
	EXPECT_EQ(&pool[first], first_place); // it was freed last
	EXPECT_EQ(&pool[second], second_place);
}

// A composed element holds handles into the pools of what it is composed of.
TEST(RefCountedPool, PassesTheReleaseOn)
{
	common::RefCountedPool<Tag, std::shared_ptr<int>> below;
	common::RefCountedPool<Tag, Handle> above;
	const auto element = std::make_shared<int>(1);
	{
		const Handle composed = above.make_handle(below.make_handle(element));
		EXPECT_EQ(element.use_count(), 2);
	}
	EXPECT_EQ(element.use_count(), 1);
}

}
