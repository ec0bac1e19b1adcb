#include "tests/serialization/model_files.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using namespace std::string_literals;

namespace tests {
namespace {

std::shared_ptr<SampleEngine> make_graph()
{
	auto inner = std::make_shared<SampleEngine>();
	inner->name = "inner <&> \"one\"";
	inner->part = std::make_shared<SharedPart>(SharedPart{7});

	auto outer = std::make_shared<SampleEngine>();
	outer->name = "first line\nsecond line";
	outer->flag = true;
	outer->byte = '<';
	outer->small = -32768;
	outer->small_unsigned = 65535;
	outer->character = u'\u6F22';
	outer->number = std::numeric_limits<std::int32_t>::min();
	outer->positive = std::numeric_limits<std::uint32_t>::max();
	outer->large = std::numeric_limits<std::int64_t>::min();
	outer->ratio = 0.1F;
	outer->weight = 1.0 / 3.0;
	outer->wide_text = u"\uD55C\uAE00 & \u00E9";
	outer->file = "folder/\U00020BB7\u91CE\u5BB6.bin";
	outer->languages = {common::LanguageTag::JAPANESE, common::LanguageTag::KOREAN};
	outer->weights = {0.0, -1.5e-300, std::numeric_limits<double>::infinity()};
	outer->tables = {{1, 2}, {}, {3}};
	outer->pair = {"", true};
	outer->map = {{5, {1, 2, 3}}};
	outer->part = inner->part;
	outer->parts = std::make_shared<std::vector<SharedPart>>(std::vector<SharedPart>{{1}, {2}});
	outer->engine = inner;
	outer->recognizer = inner;
	outer->engines = {nullptr, inner, std::make_shared<SampleEngine>()};
	return outer;
}

class EncodingTest : public testing::TestWithParam<bool>
{
protected:
	static std::string write(std::shared_ptr<ocr::OCREngine> engine)
	{
		return GetParam() ? tests::write<common::XmlWriter>(engine) : tests::write<common::BinaryWriter>(engine);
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
	read(write(written), engine);

	const auto outer = std::dynamic_pointer_cast<SampleEngine>(engine);
	ASSERT_NE(outer, nullptr);
	EXPECT_EQ(tests::write<common::BinaryWriter>(engine), tests::write<common::BinaryWriter>(written));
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
	const Versions versions = {{"value", 1}};
	SampleEngine engine;
	engine.wide_text = u"kept";
	read(GetParam() ? tests::write<common::XmlWriter>(written, versions) : tests::write<common::BinaryWriter>(written, versions), engine);
	EXPECT_EQ(engine.wide_text, u"kept");
	EXPECT_EQ(engine.file, "next");
}

TEST_P(EncodingTest, AListIsReadInPlace)
{
	std::vector<std::shared_ptr<ocr::OCREngine>> engines = {std::make_shared<SampleEngine>(), std::make_shared<SampleEngine>()};
	const std::shared_ptr<ocr::OCREngine> first = engines.front();
	std::vector<std::shared_ptr<ocr::OCREngine>> one_without_class(1);
	read(GetParam() ? tests::write<common::XmlWriter>(one_without_class) : tests::write<common::BinaryWriter>(one_without_class), engines);
	ASSERT_EQ(engines.size(), 1);
	EXPECT_EQ(engines.front(), first);
}

TEST_P(EncodingTest, AWrongObjectIsRefused)
{
	std::shared_ptr<ocr::OCREngine> engine = std::make_shared<SampleEngine>();
	const std::string file = write(engine);

	std::shared_ptr<ocr::SingleCharRecognizer> other_interface;
	EXPECT_THROW(read(file, other_interface), common::TextError);

	// The index of the engine stands for another class here.
	std::pair<std::shared_ptr<SharedPart>, std::shared_ptr<SampleEngine>> parts;
	std::pair<std::shared_ptr<SharedPart>, std::shared_ptr<SharedPart>> same_part;
	same_part.first = same_part.second = std::make_shared<SharedPart>();
	EXPECT_THROW(read(GetParam() ? tests::write<common::XmlWriter>(same_part) : tests::write<common::BinaryWriter>(same_part), parts),
		common::TextError);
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
			file += "\1"s + i +
				"\0\0\0"
				"\0\0\0\0"s;
		return file + '\0';
	};
	std::shared_ptr<Chain> first;
	EXPECT_NO_THROW(read_binary(chain(100), first));
	EXPECT_THROW(read_binary(chain(101), first), common::TextError);
}

// The bytes that files hold, written out by hand.
TEST(BinaryWriterTest, HasTheLayoutOfStoredFiles)
{
	const auto expect_bytes = [](auto value, const std::string& bytes) {
		EXPECT_EQ(write<common::BinaryWriter>(value), bytes);
		decltype(value) read{};
		EXPECT_NO_THROW(read_binary(bytes, read));
		EXPECT_EQ(write<common::BinaryWriter>(read), bytes);
	};
	using Engines = std::vector<std::shared_ptr<ocr::OCREngine>>;
	const auto part = std::make_shared<SharedPart>(SharedPart{7});

	expect_bytes(std::vector<std::int32_t>(), "\0\0\0\0"s);
	expect_bytes(Engines(),
		"\0\0\0\0"
		"\0\0\0\0"s); // the only list with a version
	expect_bytes(Engines(1),
		"\0\0\0\0"
		"\1\0\0\0"
		"\0\0"
		"\0\0"s);
	expect_bytes(std::shared_ptr<SharedPart>(), "\0"s);
	expect_bytes(std::pair(part, part),
		"\1"
		"\0\0\0\0"
		"\0\0\0\0"
		"\7\0\0\0"
		"\1"
		"\0\0\0\0"s);
	expect_bytes(std::make_shared<std::vector<std::uint8_t>>(2, 'x'),
		"\1"
		"\0\0\0\0"
		"\0\0\0\0"
		"\2\0\0\0"
		"xx"s);
	expect_bytes(common::LanguageTag::KOREAN,
		"\0\0\0\0"
		"\6\0KOREAN"s);
	expect_bytes(std::filesystem::path("a/b"), "\3\0a/b"s);
	expect_bytes(u"\uAC00"s,
		"\1\0"
		"\x00\xAC"s);
	expect_bytes(std::unordered_map<std::int32_t, bool>{{3, true}},
		"\1\0\0\0"
		"\3\0\0\0"
		"\1"s);
	expect_bytes(common::Pool<SharedPart>{{{{5}, true}, {{6}, false}}, {1}},
		"\0\0\0\0"
		"\2\0\0\0"
		"\0\0\0\0\5\0\0\0\1"
		"\0\0\0\0\6\0\0\0\0"
		"\1\0\0\0"
		"\0\0\0\0\1\0\0\0"s);
}

TEST(BinaryReaderTest, TakesWhatOtherWritersMayStore)
{
	bool flag = false;
	read_binary("\2", flag);
	EXPECT_TRUE(flag);

	std::filesystem::path path;
	read_binary("\3\0a\\b"s, path);
	EXPECT_EQ(path, "a/b");

	std::shared_ptr<SharedPart> part;
	read_binary("\xFF"
				"\xFF\xFF\xFF\xFF"
				"\0\0\0\0"
				"\1\0\0\0"s,
		part);
	ASSERT_NE(part, nullptr);
	EXPECT_EQ(part->number, 1);
}

TEST(BinaryReaderTest, RefusesWhatCannotBe)
{
	std::vector<double> doubles;
	std::vector<std::string> texts;
	std::string text;
	std::filesystem::path path;
	common::Pool<SharedPart> pool;
	EXPECT_THROW(read_binary("\xFF\xFF\xFF\x7F"
							 "12345678"s,
					 doubles),
		common::TextError);
	EXPECT_THROW(read_binary("\x09\0\0\0"
							 "12345678"s,
					 texts),
		common::TextError);
	EXPECT_THROW(read_binary("\4\0abc"s, text), common::TextError);
	EXPECT_THROW(read_binary("\1\0\xFF"s, path), common::TextError);
	EXPECT_THROW(read_binary("\0\0\0\0"
							 "\0\0\0\0"
							 "\1\0\0\0"
							 "\0\0\0\0\0\0\0\0"s,
					 pool),
		common::TextError); // free id 0 of none
}

TEST(LoaderRegistryTest, NamesAClassThatItDoesNotHold)
{
	const std::string names = "\x0F\0UnknownSegmentor"
							  "\x0D\0TextSegmentor"s;
	std::shared_ptr<ocr::OCREngine> engine;
	EXPECT_EQ(error_of([&] { read_binary("\6\0Engine\x09\0OCREngine"s, engine); }),
		"The loader corresponding to the string Engine_OCREngine , has not been registred");
	EXPECT_EQ(error_of([&] { read_xml("\n\n\n<e>\n<n>\n<first>Engine</first>\n<second>OCREngine</second>\n</n>\n</e>", engine); }),
		"Error line 8. The loader corresponding to the string Engine_OCREngine , has not been registred");
}

TEST(ModelFileWriterTest, AVersionIsAskedForBeforeTheFirstField)
{
	struct Late
	{};
	SampleEngine engine;
	common::BinaryWriter writer(loaders());
	writer("engine", engine);
	EXPECT_THROW(writer.version(1), common::TextError);
}

}
}
