#pragma once

#include "lexicon/automaton/attributes.hpp"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace DictionaryQuery {

// The leaves of a lexicon, numbered from 1. Each has one value for every attribute.
class DictionaryLeavesData
{
public:
	explicit DictionaryLeavesData(lexicon::AttributeTable attributes) : attributes_(std::move(attributes)) {}

	void load_values(std::string_view table); // leaf after leaf, two bytes for each value, the high one first

	// -1 and an empty text when there is no such thing.
	int getAttributeIndex(std::string_view name) const { return lexicon::find_attribute(attributes_, name); }
	int getAttributeValueIndex(int leaf, int attribute) const;
	std::string getAttributeValue(int attribute, int value) const;

	// What opens the block of a leaf in the source of a lexicon: a line for each attribute. Nothing for an unknown leaf.
	std::string header(int leaf) const;

private:
	lexicon::AttributeTable attributes_;
	std::vector<std::uint16_t> values_;
};

}
