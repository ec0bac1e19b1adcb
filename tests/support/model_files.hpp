#pragma once

#include "serialization/binary_reader.hpp"
#include "serialization/binary_writer.hpp"
#include "serialization/loader_registry.hpp"
#include "serialization/xml_reader.hpp"
#include "serialization/xml_writer.hpp"
#include "tests/support/error_of.hpp"
#include "tests/support/sample_engine.hpp"

#include <map>
#include <string>
#include <string_view>

namespace test_support {

using Versions = std::map<std::string, std::uint32_t>;

// The classes of every engine file and the engine of these tests.
inline const common::LoaderRegistry& loaders()
{
	static const common::LoaderRegistry registry = [] {
		common::LoaderRegistry all = common::make_loader_registry();
		all.add<SampleEngine, ocr::OCREngine, ocr::SingleCharRecognizer>();
		return all;
	}();
	return registry;
}

template <class Writer, class Value>
std::string write(Value& value, const Versions& versions = {})
{
	Writer writer(loaders());
	writer.versions = versions;
	writer("value", value);
	return writer.text;
}

template <class Value>
void read_binary(std::string_view file, Value& value)
{
	common::VexaSerializeReaderBinary reader(file, loaders());
	reader("value", value);
}

template <class Value>
void read_xml(std::string_view file, Value& value)
{
	common::VexaSerializeReaderXml reader(file, loaders());
	reader("value", value);
}

}
