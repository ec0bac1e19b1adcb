#pragma once

#include <algorithm>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace ocr {

// The nearest models of a search, kept as a heap with the farthest in front. Of equal distances the first to come stays.
template <class Model>
class NearestModelsHeap
{
public:
	struct Entry
	{
		double distance = 0.0;
		const Model* model = nullptr; // breaks ties: the models of one list compare as they stand in it

		auto operator<=>(const Entry&) const = default;
	};

	explicit NearestModelsHeap(std::int32_t its_max_size, double its_max_distance = 1e14) :
		max_size(its_max_size), max_distance(its_max_distance)
	{
		constexpr std::int32_t max_reserved = 1000; // the size may come from a file
		entries.reserve(static_cast<std::size_t>(std::clamp(max_size, 0, max_reserved)) + 1);
	}

	void insert(double distance, const Model& model)
	{
		if (max_size < 1 || distance > max_distance)
			return;
		if (is_full()) {
			if (!(entries.front().distance > distance))
				return;
			remove_farthest();
		}
		entries.push_back({distance, &model});
		std::push_heap(entries.begin(), entries.end());
	}

	void remove_farthest()
	{
		std::pop_heap(entries.begin(), entries.end());
		entries.pop_back();
	}

	// A model as far away as this is not taken any more.
	double threshold() const { return !entries.empty() && is_full() ? entries.front().distance : max_distance; }

	std::vector<Entry> get_sorted() const // the nearest first
	{
		std::vector<Entry> sorted = entries;
		std::sort(sorted.begin(), sorted.end());
		return sorted;
	}

	std::int32_t max_size;
	double max_distance;
	std::vector<Entry> entries;

private:
	bool is_full() const { return entries.size() >= static_cast<std::size_t>(max_size); }
};

}
