#include "lexicon/automaton/attributes.hpp"

#include <algorithm>

namespace lexicon {

namespace {

// Counts are signed: one below 0 means none. One beyond the body ends where the body does.
std::int32_t read_count(BodyReader& body)
{
	return static_cast<std::int32_t>(body.read_number());
}

Attribute read_attribute(BodyReader& body)
{
	const std::int32_t nb_values = read_count(body);
	Attribute attribute{std::string(body.read_word()), {}};
	for (std::int32_t i = 0; i < nb_values; ++i)
		attribute.values.emplace_back(body.read_word());
	return attribute;
}

template <class Items, class Matches>
int find_last(const Items& items, const Matches& matches)
{
	const auto found = std::find_if(items.rbegin(), items.rend(), matches);
	return static_cast<int>(items.rend() - found) - 1;
}

}

AttributeTable load_attributes(BodyReader& body)
{
	const std::int32_t nb_attributes = read_count(body);
	if (nb_attributes > 1000)
		throw Commom::Exception("The application has found more than 1000 attributes. Maybe your dictionary file is corrupted.");
	AttributeTable table;
	for (std::int32_t i = 0; i < nb_attributes; ++i)
		table.push_back(read_attribute(body));
	return table;
}

int find_attribute(const AttributeTable& table, std::string_view name)
{
	return find_last(table, [&](const Attribute& attribute) { return attribute.name == name; });
}

int find_attribute_value(const Attribute& attribute, std::string_view value)
{
	return find_last(attribute.values, [&](const std::string& text) { return text == value; });
}

}
