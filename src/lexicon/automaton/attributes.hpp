#pragma once

#include "lexicon/body_reader.hpp"

#include <string>
#include <string_view>
#include <vector>

namespace lexicon {

// What the leaves of a lexicon tell about their words, for instance the gender.
struct Attribute
{
	std::string name;
	std::vector<std::string> values;
};

using AttributeTable = std::vector<Attribute>;

AttributeTable load_attributes(BodyReader& body);

// The last one of that name or text; -1 when there is none.
int find_attribute(const AttributeTable& table, std::string_view name);
int find_attribute_value(const Attribute& attribute, std::string_view value);

// "# gender : feminine": the line of a source that gives the words after it their value.
inline std::string header_line(const std::string& name, const std::string& value)
{
	return "# " + name + " : " + value + '\n';
}

}
