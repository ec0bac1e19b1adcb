#include "lexicon/automaton/leaves.hpp"

namespace DictionaryQuery {

void DictionaryLeavesData::load_values(std::string_view table)
{
	values_.reserve(table.size() / 2);
	for (std::size_t i = 0; i + 1 < table.size(); i += 2)
		values_.push_back(static_cast<std::uint16_t>(static_cast<unsigned char>(table[i]) << 8 | static_cast<unsigned char>(table[i + 1])));
}

int DictionaryLeavesData::getAttributeValueIndex(int leaf, int attribute) const
{
	const std::size_t nb_attributes = attributes_.size();
	if (leaf < 1 || attribute < 0 || static_cast<std::size_t>(attribute) >= nb_attributes)
		return -1;
	if (static_cast<std::size_t>(leaf) > values_.size() / nb_attributes)
		return -1;
	return values_[(static_cast<std::size_t>(leaf) - 1) * nb_attributes + static_cast<std::size_t>(attribute)];
}

std::string DictionaryLeavesData::getAttributeValue(int attribute, int value) const
{
	if (attribute < 0 || static_cast<std::size_t>(attribute) >= attributes_.size())
		return {};
	const std::vector<std::string>& values = attributes_[static_cast<std::size_t>(attribute)].values;
	return value >= 0 && static_cast<std::size_t>(value) < values.size() ? values[static_cast<std::size_t>(value)] : std::string();
}

std::string DictionaryLeavesData::header(int leaf) const
{
	std::string lines;
	for (int attribute = 0; attribute < static_cast<int>(attributes_.size()); ++attribute) {
		const int value = getAttributeValueIndex(leaf, attribute);
		if (value < 0)
			return {};
		lines += lexicon::header_line(attributes_[static_cast<std::size_t>(attribute)].name, getAttributeValue(attribute, value));
	}
	return lines;
}

}
