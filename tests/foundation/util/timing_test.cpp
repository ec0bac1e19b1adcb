#include "foundation/util/allocator_hooks.hpp"
#include "foundation/util/metadata.hpp"
#include "foundation/util/timer.hpp"

#include <gtest/gtest.h>

#include <chrono>
#include <sstream>
#include <string>
#include <thread>

using namespace std::chrono_literals;

namespace {

std::vector<std::string> names(const std::vector<ocr::TimingRecord>& timings)
{
	std::vector<std::string> all;
	all.reserve(timings.size());
	for (const ocr::TimingRecord& timing : timings)
		all.push_back(timing.name);
	return all;
}

TEST(Timer, AddsUpAndReports)
{
	std::ostringstream out;
	std::chrono::milliseconds total{};
	{
		common::Timer timer("x", true, out);
		timer.start();
		std::this_thread::sleep_for(3ms);
		EXPECT_GT(timer.elapsed(), 0ms);
		timer.stop();
		timer.start();
		timer.stop();
		total = timer.elapsed();
	}
	const std::string count = std::to_string(total.count());
	const std::string average = std::to_string(total.count() / 2);
	EXPECT_EQ(out.str(), "x: called 2 times average elapsed time: " + average + " total elapsed time: 0:0:0." + count + "\n");
}

TEST(Timer, NeverStartedReportsNoCount)
{
	std::ostringstream out;
	{
		const common::Timer timer("x", true, out);
	}
	EXPECT_EQ(out.str(), "x: total elapsed time: 0:0:0.0\n");
}

TEST(MetaDataTimer, RecordsIntoTheGroupOfItsStart)
{
	ocr::MetaData metadata;
	{
		const common::MetaDataTimer first("first", metadata);
		metadata.add_timing_group();
		const common::MetaDataTimer second("second", metadata);
	}
	ASSERT_EQ(metadata.nb_timing_groups(), 2);
	EXPECT_EQ(names(metadata.timing_groups[0]), std::vector<std::string>{"first"});
	EXPECT_EQ(names(metadata.timing_groups[1]), std::vector<std::string>{"second"});
}

TEST(MetaDataTimer, SurvivesTheLossOfItsGroup)
{
	ocr::MetaData metadata;
	{
		const common::MetaDataTimer timer("step", metadata);
		metadata.set_timing_groups({});
	}
	ASSERT_EQ(metadata.nb_timing_groups(), 1);
	EXPECT_EQ(names(metadata.timing_groups[0]), std::vector<std::string>{"step"});
}

TEST(MetaDataTimer, GoesWithoutItsRecordWhenMemoryIsShort)
{
	ocr::MetaData metadata;
	{
		const common::MetaDataTimer timer("a name that is too long to stand in the string itself", metadata);
		common::allocator_hooks.malloc = [](std::size_t, void* (*)(std::size_t)) -> void* { return nullptr; };
	}
	common::allocator_hooks = common::default_allocator_hooks;
	EXPECT_TRUE(metadata.timing_groups.at(0).empty());
}

TEST(MetaData, MapsAreAddedByKey)
{
	ocr::MetaData metadata;
	metadata.add_sorted_group({{5, 50}, {1, 11}, {3, 30}});
	EXPECT_EQ(metadata.value_groups, (std::vector<std::vector<std::int32_t>>{{11, 30, 50}}));

	metadata.add_sorted_timings({{2, {1ms, "b"}}, {1, {2ms, "a"}}});
	ocr::MetaData host;
	host.add_suffixed_timings(metadata, "host");
	ASSERT_EQ(host.nb_timing_groups(), 1);
	EXPECT_EQ(names(host.timing_groups[0]), (std::vector<std::string>{"a_host", "b_host"}));
	EXPECT_EQ(host.timing_groups[0][0].duration, 2ms);
}

}
