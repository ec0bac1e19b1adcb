#include "tests/support/model_files.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <optional>

namespace {

using namespace test_support;

const std::string header = "any\nthree\nlines\n";

template <class Value>
std::optional<Value> leaf(const std::string& text)
{
	Value value{};
	if (const std::string error = error_of([&] { read_xml(header + "<v>" + text + "</v>", value); }); error != "no error") {
		EXPECT_EQ(error,
			"The utf8 string " + text +
				" , couldnt be casted line = 3 bad lexical cast: source type value could not be interpreted as target ");
		return std::nullopt;
	}
	return value;
}

TEST(XmlReaderTest, ReadsNumbersByTheRulesOfTheFormat)
{
	EXPECT_EQ(leaf<std::int32_t>("+5"), 5);
	EXPECT_EQ(leaf<std::int32_t>("-2147483648"), std::numeric_limits<std::int32_t>::min());
	EXPECT_EQ(leaf<std::int32_t>("&#x37;"), 7);
	EXPECT_EQ(leaf<std::uint32_t>("-1"), 4294967295U);
	EXPECT_EQ(leaf<std::int16_t>("-32768"), -32768);
	EXPECT_EQ(leaf<std::uint8_t>("7"), '7');
	EXPECT_EQ(leaf<double>("-Infinity"), -std::numeric_limits<double>::infinity());
	EXPECT_TRUE(std::isnan(leaf<double>("NaN").value_or(0.0)));
	EXPECT_EQ(leaf<float>("1.5e1"), 15.0F);
	for (const char* text : {"1", "+1", "0001"})
		EXPECT_EQ(leaf<bool>(text), true) << text;
	for (const char* text : {"0", "-0"})
		EXPECT_EQ(leaf<bool>(text), false) << text;

	for (const char* text : {" 5", "5 ", "", "2147483648", "5.0"})
		EXPECT_EQ(leaf<std::int32_t>(text), std::nullopt) << text;
	for (const char* text : {"1e", "1 ", "0x10", "one"})
		EXPECT_EQ(leaf<double>(text), std::nullopt) << text;
	EXPECT_EQ(leaf<std::int16_t>("32768"), std::nullopt);
	EXPECT_EQ(leaf<std::uint8_t>("77"), std::nullopt);
	EXPECT_EQ(leaf<bool>("true"), std::nullopt);
}

TEST(XmlReaderTest, ReadsTexts)
{
	EXPECT_EQ(leaf<std::string>("&lt;a&gt;"), "<a>");
	EXPECT_EQ(leaf<std::u16string>("\u6F22&amp;"), u"\u6F22&");
	EXPECT_EQ(leaf<char16_t>("\u6F22\u5B57"), u'\u6F22');
	EXPECT_EQ(leaf<char16_t>(""), u'\0');
}

struct Nested
{
	std::vector<std::int32_t> numbers;
	std::int32_t last = 0;
	std::uint32_t version = 0;
};

void fields(common::Archive& archive, Nested& nested)
{
	nested.version = archive.version(1);
	archive("numbers", nested.numbers);
	archive("last", nested.last);
}

TEST(XmlReaderTest, GoesByTheOrderOfElements)
{
	Nested nested;
	read_xml(header + R"(text <a other="1" version="3"><a><a>2</a>,<a>8</a><a>9</a></whatever><a>4</a></a> rest)", nested);
	EXPECT_EQ(nested.numbers, (std::vector<std::int32_t>{8, 9}));
	EXPECT_EQ(nested.last, 4);
	EXPECT_EQ(nested.version, 3);

	for (const char* tag : {"<a>", "<a version=\"-1\">", "<a version=\"2147483648\">"}) {
		read_xml(header + tag + "<a><a>0</a></a><a>4</a></a>", nested);
		EXPECT_EQ(nested.version, 0) << tag;
	}
}

TEST(XmlReaderTest, TellsWhereAFileIsWrong)
{
	const std::string file = header +
		"<root version=\"1\">\n\t<numbers>\n\t\t<size_vect>1</size_vect>\n\t\t<item>1</item>\n\t</numbers>\n"
		"\t<last>\nx</last>\n</root>\n";
	Nested nested;
	common::VexaSerializeReaderXml reader(file, loaders());
	const std::string error = error_of([&] { reader("root", nested); });
	EXPECT_EQ(reader.banner() + error,
		"error while serializing object of type : with banner : root version=\"1\"> : "
		"error while serializing object of type : with banner : last> : "
		"The utf8 string \nx , couldnt be casted line = 10 bad lexical cast: source type value could not be interpreted as target ");

	EXPECT_EQ(error_of([&] { read_xml("two\nlines", nested); }), "error, expected carriage return");
	EXPECT_EQ(error_of([&] { read_xml(header + "<root", nested); }), "error, expected >");
}

}
