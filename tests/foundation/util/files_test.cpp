#include "foundation/util/file_devices.hpp"
#include "foundation/util/paths.hpp"
#include "tests/support/error_of.hpp"
#include "tests/support/files.hpp"

#include <boost/iostreams/stream.hpp>
#include <gtest/gtest.h>

#include <iterator>
#include <string>

namespace fs = std::filesystem;
using std::ios_base;
using test_support::error_of;

namespace {

class FilesTest : public testing::Test
{
protected:
	const test_support::TemporaryFolder temporary;
	const fs::path& folder = temporary.path;
};

void write(const fs::path& path, const std::string& text, ios_base::openmode mode = ios_base::in | ios_base::out)
{
	boost::iostreams::stream<common::easy_file_sink> stream(path, mode);
	stream << text;
}

std::string read(const fs::path& path)
{
	boost::iostreams::stream<common::easy_file_source> stream(path, ios_base::in);
	return {std::istreambuf_iterator<char>(stream), {}};
}

TEST_F(FilesTest, DebugStreamMakesFoldersAndStartsANewFile)
{
	const fs::path path = folder / "a" / "b" / "c" / "log.txt";
	const auto log = common::open_debug_stream(path);
	*log << "first line" << std::endl;
	EXPECT_EQ(read(path), "first line\n"); // while the stream is still open

	common::open_debug_stream(path);
	EXPECT_EQ(fs::file_size(path), 0u);
}

TEST_F(FilesTest, OpenModeDecidesWhatBecomesOfAnOldFile)
{
	const fs::path path = folder / "file";
	write(path, "old");
	write(path, "+new", ios_base::out | ios_base::app | ios_base::binary);
	EXPECT_EQ(read(path), "old+new");
	write(path, "new", ios_base::out);
	EXPECT_EQ(read(path), "new");

	const auto open_sink = [&](ios_base::openmode mode) { return error_of([&] { common::easy_file_sink(path, mode); }); };
	EXPECT_EQ(open_sink(ios_base::in), "ofstream can not be used to read files, please use ifstream instead.");
	EXPECT_EQ(open_sink(ios_base::out | ios_base::ate), "selected openmode not managed");
	EXPECT_EQ(open_sink(ios_base::openmode{}), "selected openmode not managed");
	EXPECT_EQ(read(path), "new"); // a refused mode leaves it alone
}

TEST_F(FilesTest, SinkCanBeWrittenOutOfOrder)
{
	const fs::path path = folder / "file";
	{
		boost::iostreams::stream<common::easy_file_sink> stream(path, ios_base::out);
		stream << "size:?;data";
		stream.seekp(5);
		stream << "4";
		stream.seekp(0, ios_base::end);
		stream << ".";
		EXPECT_EQ(stream.tellp(), 12);
	}
	EXPECT_EQ(read(path), "size:4;data.");
}

TEST_F(FilesTest, SourceRefusesWhatItCannotRead)
{
	const auto open_source = [](const fs::path& path, ios_base::openmode mode) {
		return error_of([&] { common::easy_file_source(path, mode); });
	};
	const fs::path missing = folder / "missing";
	EXPECT_EQ(open_source(missing, ios_base::in), "creation of easy_file_sink failed for file: " + missing.string());
	EXPECT_EQ(open_source(folder, ios_base::in), "creation of easy_file_sink failed for file: " + folder.string());
	EXPECT_EQ(open_source(missing, ios_base::out), "ifstream can not be used to write files, please use ofstream instead.");
}

TEST_F(FilesTest, FolderBelowAFileIsRefusedLevelByLevel)
{
	const fs::path file = folder / "file";
	write(file, "");
	common::create_directories(file);
	EXPECT_TRUE(fs::is_regular_file(file));

	const std::string below = file / "b";
	const std::string error = error_of([&] { common::create_directories(fs::path(below) / "c"); });
	EXPECT_EQ(error.find("while creating: \"" + below + "/c\"\nerror while creating directory " + below + "\n"), 0u) << error;
}

TEST_F(FilesTest, SearchPathGoesFolderByFolder)
{
	const fs::path a = folder / "a";
	const fs::path b = folder / "b";
	write(a / "model.xml", "");
	write(b / "model.bin", "");

	EXPECT_EQ(common::find_file_in_search_path("model.bin", {a, b}, "xml"), a / "model.xml");
	EXPECT_EQ(common::find_file_in_search_path("model.bin", {a, b}), b / "model.bin");
	EXPECT_EQ(common::find_file_in_search_path(a / "model.bin", {}, "xml"), a / "model.xml");

	const std::string missing = folder / "model.bin";
	EXPECT_EQ(error_of([&] {
		common::find_file_in_search_path(missing, {a, b});
	}),
		"error while searching for file in search path \nFile = " + missing + " search path = " + a.string() + " " + b.string() + " ");
	EXPECT_EQ(error_of([] { common::find_file_in_search_path("x.bin", {}, "xml"); }),
		"error while searching for file in search path \nFile = x.bin search path = \nnote that the filename x.xml was also searched.");
}

TEST_F(FilesTest, RelativePathsStayWhereTheyWere)
{
	const fs::path start = fs::current_path();
	EXPECT_EQ(common::make_absolute("x"), start / "x");
	fs::current_path(folder);
	EXPECT_EQ(common::make_absolute("x"), start / "x");
	fs::current_path(start);
}

}
