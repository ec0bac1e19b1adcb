#pragma once

#include "serialization/static_hash_map.hpp"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <utility>
#include <vector>

namespace sample {

// Puts the entries into the order that readers of resource files trust, and returns how many buckets they lie in.
template <class Entry, class GetKey>
std::int32_t sort_into_buckets(std::vector<Entry>& entries, GetKey get_key)
{
	const auto nb_buckets = static_cast<std::uint32_t>(entries.size() | 1U); // odd
	const auto bucket = [&](const Entry& entry) { return common::bucket_hash(std::invoke(get_key, entry)) % nb_buckets; };
	std::stable_sort(entries.begin(), entries.end(), [&](const Entry& a, const Entry& b) { return bucket(a) < bucket(b); });
	return static_cast<std::int32_t>(nb_buckets);
}

template <class Key, class Value>
common::StaticHashMap<Key, Value> make_hash_table(std::vector<std::pair<Key, Value>> entries)
{
	common::StaticHashMap<Key, Value> table;
	if (entries.empty())
		return table;
	table.sizePointersArray_ = sort_into_buckets(entries, &std::pair<Key, Value>::first);
	table.values = std::move(entries);
	table.rebuild_index();
	return table;
}

}
