#pragma once

#include "serialization/static_hash_map.hpp"

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

namespace sample {

// A table of a resource file, in the order that its reader trusts.
template <class Key, class Value>
common::StaticHashMap<Key, Value> make_hash_table(std::vector<std::pair<Key, Value>> entries)
{
	common::StaticHashMap<Key, Value> table;
	if (entries.empty())
		return table;
	const auto nb_buckets = static_cast<std::uint32_t>(entries.size() | 1U); // odd
	const auto bucket = [&](const auto& entry) { return common::bucket_hash(entry.first) % nb_buckets; };
	std::stable_sort(entries.begin(), entries.end(), [&](const auto& a, const auto& b) { return bucket(a) < bucket(b); });
	table.values = std::move(entries);
	table.sizePointersArray_ = static_cast<std::int32_t>(nb_buckets);
	table.rebuild_index();
	return table;
}

}
