#include "foundation/util/progress_monitors.hpp"
#include "tests/support/progress.hpp"

#include <gtest/gtest.h>

#include <vector>

namespace {

struct Host
{
	int answer = 0;
	std::vector<int> values = {};
};

int report(void* context, int, int value, int)
{
	auto* host = static_cast<Host*>(context);
	host->values.push_back(value);
	return host->answer;
}

std::vector<int> values_for(std::int32_t start, std::int32_t end, const std::vector<double>& percents)
{
	Host host;
	common::ZorvProgressMonitor monitor(report, &host, start, end, 1);
	for (const double percent : percents)
		monitor.set_progress(percent);
	return host.values;
}

TEST(ZorvProgressMonitor, ReportsInTheHostsRange)
{
	EXPECT_EQ(values_for(0, 1000, {0, 50, 100, 150}), (std::vector<int>{0, 500, 1000, 1000}));
	EXPECT_EQ(values_for(200, 100, {0, 50, 100, -10}), (std::vector<int>{200, 150, 100, 210}));
}

TEST(ZorvProgressMonitor, NegativeAnswerEndsTheRead)
{
	Host host{.answer = -1};
	common::ZorvProgressMonitor monitor(report, &host, 0, 100, 1);
	common::SubProgressMonitor steps(&monitor);
	EXPECT_THROW(steps.next_step(10), common::ProgressMonitorStop);
	host.answer = 1;
	EXPECT_NO_THROW(steps.next_step(10));

	common::ZorvProgressMonitor without_context(report, nullptr, 0, 100, 1);
	EXPECT_NO_THROW(without_context.set_progress(50));
}

TEST(SubProgressMonitor, StepsFollowOneAnother)
{
	common::TestProgressMonitor parent;
	common::SubProgressMonitor steps(&parent);
	steps.next_step(30);
	steps.set_progress(50);
	steps.next_step(70);
	steps.set_progress(120);
	EXPECT_EQ(test_support::list_progress(parent), (std::vector<double>{0, 15, 30, 100}));

	common::SubProgressMonitor without_parent(nullptr);
	without_parent.next_step(50);
}

}
