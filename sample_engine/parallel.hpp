#pragma once

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <future>
#include <thread>
#include <vector>

namespace sample {

// Calls work(i) for each i below `count`, on all cores. The first exception ends it.
template <class Work>
void for_each_index(std::size_t count, Work work)
{
	std::atomic<std::size_t> next = 0;
	const auto run = [&] {
		for (std::size_t i = next++; i < count; i = next++)
			work(i);
	};
	std::vector<std::future<void>> workers(std::max(std::thread::hardware_concurrency(), 1U));
	for (std::future<void>& worker : workers)
		worker = std::async(std::launch::async, run);
	for (std::future<void>& worker : workers)
		worker.get();
}

}
