#include "tests/support/model_files.hpp"

#include <gtest/gtest.h>

#include <sstream>

using namespace std::string_literals;

namespace {

using namespace test_support;

class EncodingTest : public testing::TestWithParam<bool>
{
protected:
	template <class Value>
	static std::string write(Value& value, const Versions& versions = {})
	{
		return GetParam() ? test_support::write<common::XmlWriter>(value, versions)
						  : test_support::write<common::BinaryWriter>(value, versions);
	}
	template <class Writer>
	static std::string write_engine(const std::shared_ptr<ocr::OCREngine>& engine)
	{
		Writer writer(loaders());
		writer.write_engine(engine);
		return writer.text;
	}
	template <class Value>
	static void read(std::string_view file, Value& value)
	{
		GetParam() ? read_xml(file, value) : read_binary(file, value);
	}
};

INSTANTIATE_TEST_SUITE_P(, EncodingTest, testing::Bool(), [](const auto& test) { return test.param ? "Xml" : "Binary"; });

TEST_P(EncodingTest, AGraphOfObjectsComesBackAsItWas)
{
	std::shared_ptr<ocr::OCREngine> written = make_graph();
	std::shared_ptr<ocr::OCREngine> engine;
	// Its root and its first shared object both have the index 0.
	read(GetParam() ? write_engine<common::XmlWriter>(written) : write_engine<common::BinaryWriter>(written), engine);

	const auto outer = std::dynamic_pointer_cast<SampleEngine>(engine);
	ASSERT_NE(outer, nullptr);
	EXPECT_EQ(test_support::write<common::BinaryWriter>(engine), test_support::write<common::BinaryWriter>(written));
	EXPECT_EQ(outer->name, "first line\nsecond line");
	EXPECT_EQ(outer->weight, 1.0 / 3.0);
	EXPECT_EQ(outer->file, "folder/\U00020BB7\u91CE\u5BB6.bin");
	EXPECT_EQ(outer->wide_text, u"\uD55C\uAE00 & \u00E9");

	// One object behind fields of three types
	const auto inner = std::dynamic_pointer_cast<SampleEngine>(outer->engine);
	ASSERT_NE(inner, nullptr);
	EXPECT_EQ(std::dynamic_pointer_cast<SampleEngine>(outer->recognizer), inner);
	EXPECT_EQ(outer->recognizer->get_class_name(), "SampleEngine");
	EXPECT_EQ(outer->engines.at(1), inner);
	EXPECT_EQ(inner->part, outer->part);
}

TEST_P(EncodingTest, AnOlderVersionLeavesAFieldOut)
{
	SampleEngine written;
	written.wide_text = u"new";
	written.file = "next";
	SampleEngine engine;
	engine.wide_text = u"kept";
	read(write(written, {{"value", 1}}), engine);
	EXPECT_EQ(engine.wide_text, u"kept");
	EXPECT_EQ(engine.file, "next");
}

TEST_P(EncodingTest, AListIsReadInPlace)
{
	std::vector<std::shared_ptr<ocr::OCREngine>> engines = {std::make_shared<SampleEngine>(), std::make_shared<SampleEngine>()};
	const std::shared_ptr<ocr::OCREngine> first = engines.front();
	std::vector<std::shared_ptr<ocr::OCREngine>> one_without_class(1);
	read(write(one_without_class), engines);
	ASSERT_EQ(engines.size(), 1);
	EXPECT_EQ(engines.front(), first);
}

TEST_P(EncodingTest, AWrongObjectIsRefused)
{
	std::shared_ptr<ocr::OCREngine> engine = std::make_shared<SampleEngine>();
	std::shared_ptr<ocr::SingleCharRecognizer> other_interface;
	EXPECT_THROW(read(write(engine), other_interface), common::TextError);

	// One index for objects of two classes
	std::pair<std::shared_ptr<SharedPart>, std::shared_ptr<SampleEngine>> parts;
	std::pair<std::shared_ptr<SharedPart>, std::shared_ptr<SharedPart>> same_part;
	same_part.first = same_part.second = std::make_shared<SharedPart>();
	EXPECT_THROW(read(write(same_part), parts), common::TextError);
}

// Two digits for each byte
std::string bytes(const std::string& hex)
{
	std::istringstream pairs(hex);
	std::string result;
	for (std::string digits; pairs >> digits;)
		for (std::size_t i = 0; i < digits.size(); i += 2)
			result += static_cast<char>(std::stoi(digits.substr(i, 2), nullptr, 16));
	return result;
}

struct Chain
{
	std::shared_ptr<Chain> next;
};

void fields(common::Archive& archive, Chain& chain)
{
	archive("next", chain.next);
}

TEST(BinaryReaderTest, ObjectsLieAtMostAHundredDeepInOneAnother)
{
	const auto chain = [](char length) {
		std::string file;
		for (char i = 0; i < length; ++i)
			file += '\1' + std::string(1, i) + bytes("000000 00000000");
		return file + '\0';
	};
	std::shared_ptr<Chain> first;
	EXPECT_NO_THROW(read_binary(chain(100), first));
	EXPECT_THROW(read_binary(chain(101), first), common::TextError);
}

// What files hold, written out by hand.
TEST(BinaryWriterTest, HasTheLayoutOfStoredFiles)
{
	const auto expect_layout = [](auto value, const std::string& file) {
		EXPECT_EQ(write<common::BinaryWriter>(value), file);
		decltype(value) read{};
		EXPECT_NO_THROW(read_binary(file, read));
		EXPECT_EQ(write<common::BinaryWriter>(read), file);
	};
	using Engines = std::vector<std::shared_ptr<ocr::OCREngine>>;
	const auto part = std::make_shared<SharedPart>(SharedPart{7});

	expect_layout(std::vector<std::int32_t>(), bytes("00000000"));
	expect_layout(Engines(), bytes("00000000 00000000")); // the only list with a version
	expect_layout(Engines(1), bytes("00000000 01000000 0000 0000"));
	expect_layout(std::shared_ptr<SharedPart>(), bytes("00"));
	expect_layout(std::pair(part, part), bytes("01 00000000 00000000 07000000 01 00000000"));
	expect_layout(std::make_shared<std::vector<std::uint8_t>>(2, 'x'), bytes("01 00000000 00000000 02000000 7878"));
	expect_layout(common::LanguageTag::KOREAN, bytes("00000000 0600") + "KOREAN");
	expect_layout(std::filesystem::path("a/b"), bytes("0300") + "a/b");
	expect_layout(u"\uAC00"s, bytes("0100 00AC"));
	expect_layout(std::unordered_map<std::int32_t, bool>{{3, true}}, bytes("01000000 03000000 01"));
	expect_layout(common::Pool<SharedPart>{{{{5}, true}, {{6}, false}}, {1}},
		bytes("00000000 02000000 00000000 05000000 01 00000000 06000000 00 01000000 00000000 01000000"));
}

TEST(BinaryReaderTest, TakesWhatOtherWritersMayStore)
{
	bool flag = false;
	read_binary("\2", flag);
	EXPECT_TRUE(flag);

	std::filesystem::path path;
	read_binary(bytes("0300") + "a\\b", path);
	EXPECT_EQ(path, "a/b");

	std::shared_ptr<SharedPart> part;
	read_binary(bytes("FF FFFFFFFF 00000000 01000000"), part);
	ASSERT_NE(part, nullptr);
	EXPECT_EQ(part->number, 1);
}

TEST(BinaryReaderTest, RefusesWhatCannotBe)
{
	std::vector<double> doubles;
	std::vector<std::string> texts;
	std::string text;
	std::filesystem::path path;
	EXPECT_THROW(read_binary(bytes("FFFFFF7F") + "12345678", doubles), common::TextError);
	EXPECT_THROW(read_binary(bytes("09000000") + "12345678", texts), common::TextError);
	EXPECT_THROW(read_binary(bytes("0400") + "abc", text), common::TextError);
	EXPECT_THROW(read_binary(bytes("0100 FF"), path), common::TextError);
}

TEST(LoaderRegistryTest, NamesAClassThatItDoesNotHold)
{
	std::shared_ptr<ocr::OCREngine> engine;
	EXPECT_EQ(error_of([&] { read_binary("\6\0Engine\x09\0OCREngine"s, engine); }),
		"The loader corresponding to the string Engine_OCREngine , has not been registred");
	EXPECT_EQ(error_of([&] { read_xml("\n\n\n<e>\n<n>\n<first>Engine</first>\n<second>OCREngine</second>\n</n>\n</e>", engine); }),
		"Error line 8. The loader corresponding to the string Engine_OCREngine , has not been registred");
	// The beginning of a file of another kind. The message would end at its first zero.
	EXPECT_EQ(error_of([&] { read_binary("\2\0\0\0\1\0\x89"s, engine); }), "error in model file : the name of a class is missing");
}

TEST(LoaderRegistryTest, KnowsTheClassesOfStoredFilesByTheirOldNames)
{
	const std::vector<std::pair<std::string, std::string>> names = {
		{"BasicOcrResult", "OCRResult"},
		{"FeatureBasedSingleCharResult", "OCRResult"},
		{"PolygonFromZorvSides", "Polygon"},
	};
	for (const auto& name : names)
		EXPECT_NE(common::make_loader_registry().find(name), nullptr) << name.first;
}

TEST(ModelFileWriterTest, AVersionIsAskedForBeforeTheFirstField)
{
	SampleEngine engine;
	common::BinaryWriter writer(loaders());
	writer("engine", engine);
	EXPECT_THROW(writer.version(1), common::TextError);
}

}
