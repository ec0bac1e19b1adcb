#include "serialization/static_hash_map.hpp"
#include "tests/support/model_files.hpp"

#include <gtest/gtest.h>

namespace {

using namespace test_support;

TEST(StaticHashMapTest, FindsEveryKeyOfAStoredTable)
{
	using Pairs = common::StaticHashMap<std::pair<char16_t, char16_t>, float>;
	Pairs stored;
	stored.sizePointersArray_ = 3;
	// Buckets of 32-bit arithmetic: (65 + 65599 x second) mod 2^32 mod 3. Signed or longer arithmetic gives others.
	stored.values = {{{u'A', u'\u9AD4'}, 1.0F}, {{u'A', u'\uFFD7'}, 2.0F}};
	std::sort(stored.values.begin(), stored.values.end(),
		[](const auto& a, const auto& b) { return common::bucket_hash(a.first) % 3 < common::bucket_hash(b.first) % 3; });

	for (const bool xml : {false, true}) {
		Pairs table;
		xml ? read_xml(write<common::XmlWriter>(stored), table) : read_binary(write<common::BinaryWriter>(stored), table);
		EXPECT_EQ(table.get({u'A', u'\u9AD4'}), 1.0F);
		EXPECT_EQ(table.get({u'A', u'\uFFD7'}), 2.0F);
		EXPECT_EQ(table.find({u'B', u'\u9AD4'}), nullptr);
		EXPECT_EQ(error_of([&] { table.get({u'B', u'A'}); }), "get: key not found in hash map");
	}
}

// Stored tables are sorted by these.
TEST(StaticHashMapTest, HashesAsStoredTablesDo)
{
	EXPECT_EQ(common::bucket_hash(std::pair(u'A', u'\uFFD7')), static_cast<std::uint32_t>(65 + 65599ULL * 0xFFD7));
	EXPECT_EQ(common::bucket_hash(ocr::RotatableChar{u'A', true}), 131U);
	EXPECT_EQ(common::bucket_hash(std::u16string(u"\uAC00")), 221605U);
}

TEST(BucketIndexTest, KeepsTheLastRunOfABucket)
{
	common::BucketIndex index;
	index.rebuild(2, {4, 6, 1, 8});
	EXPECT_EQ(index.find(0).first, 3U);
	EXPECT_EQ(index.find(0).end, 4U);
	EXPECT_EQ(index.find(1).first, 2U);
	EXPECT_EQ(index.find(1).end, 3U);
	index.rebuild(0, {});
	EXPECT_EQ(index.find(5).end, 0U);
}

TEST(BucketIndexTest, RefusesBucketsThatNoWriterMakes)
{
	common::BucketIndex index;
	EXPECT_THROW(index.rebuild(0, {1}), common::TextError);
	EXPECT_THROW(index.rebuild(-1, {1}), common::TextError);
	EXPECT_THROW(index.rebuild(100'000'000, {1}), common::TextError);
	EXPECT_NO_THROW(index.rebuild(65536, {1}));
}

}
