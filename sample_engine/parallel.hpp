#pragma once

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <future>
#include <thread>
#include <vector>

namespace sample {

// Calls work(i, thread) for each i below `count`; `thread` is below `nb_threads`. The first exception ends it.
template <class Work>
void for_each_index(std::size_t count, unsigned nb_threads, Work work)
{
	std::atomic<std::size_t> next = 0;
	std::atomic<bool> has_failed = false;
	const auto run = [&](unsigned thread) {
		try {
			for (std::size_t i = next++; i < count && !has_failed; i = next++)
				work(i, thread);
		} catch (...) {
			has_failed = true;
			throw;
		}
	};
	std::vector<std::future<void>> workers;
	for (unsigned thread = 0; thread < nb_threads; ++thread)
		workers.push_back(std::async(std::launch::async, run, thread));
	for (std::future<void>& worker : workers)
		worker.get();
}

// On all cores
template <class Work>
void for_each_index(std::size_t count, Work work)
{
	for_each_index(count, std::max(std::thread::hardware_concurrency(), 1U), [&](std::size_t i, unsigned /*thread*/) { work(i); });
}

}
