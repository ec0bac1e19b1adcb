#include "foundation/util/allocator_hooks.hpp"
#include "search/transducers/ref_counted_pool.hpp"

#include <gtest/gtest.h>

#include <cstddef>
#include <memory>
#include <utility>
#include <vector>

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

TEST(RefCountedPool, GivesBackTheMemoryOfManyElementsAndGoesOn)
{
	static std::ptrdiff_t nb_blocks = 0;
	nb_blocks = 0;
	common::allocator_hooks.malloc = [](std::size_t size, void* (*fallback)(std::size_t)) {
		++nb_blocks;
		return fallback(size);
	};
	common::allocator_hooks.free = [](void* block, void (*fallback)(void*)) {
		--nb_blocks;
		fallback(block);
	};
	common::RefCountedPool<Tag, int> pool;
	const std::ptrdiff_t nb_blocks_before = nb_blocks;
	for (int round = 0; round < 2; ++round) {
		std::vector<Handle> handles;
		handles.reserve(10'000);
		for (int i = 0; i < 10'000; ++i)
			handles.push_back(pool.make_handle(i));
		EXPECT_EQ(pool[handles[9'999]], 9'999);
	}
	EXPECT_EQ(nb_blocks, nb_blocks_before);
	common::allocator_hooks = common::default_allocator_hooks;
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
