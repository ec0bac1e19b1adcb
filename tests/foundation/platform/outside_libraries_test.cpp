#include "foundation/image/basic_image.hpp"
#include "foundation/image/image_files.hpp"
#include "foundation/image/preprocessed_images.hpp"
#include "foundation/platform/freetype_library.hpp"
#include "foundation/platform/image_io_library.hpp"
#include "foundation/platform/prepro_library.hpp"
#include "foundation/platform/shared_library.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>
#include <unistd.h>

namespace fs = std::filesystem;

using test_support::error_of;

namespace {

TEST(SharedLibraryTest, FindsFunctionsBesideTheProgram)
{
	common::shared_library library("uzorvprepro16.dll");
	EXPECT_EQ(library.get("bi_setup"), nullptr); // not open yet
	ASSERT_TRUE(library.open());
	EXPECT_NE(library.get("bi_setup"), nullptr);
	EXPECT_EQ(library.get("bi_color2greybuf"), nullptr);
	library.close();
	EXPECT_EQ(library.get("bi_setup"), nullptr);
	EXPECT_FALSE(common::shared_library("no_such_library.dll").open());
}

// Libraries are loaded once in a process. The following tests run this program from another folder, where no library
// or a wrong one lies beside it.
class OtherFolderTest : public testing::Test
{
public:
	OtherFolderTest() { fs::create_directories(folder); }
	~OtherFolderTest() override { fs::remove_all(folder); }

protected:
	void put_library(const char* name) const { fs::create_hard_link(program.parent_path() / "libuzorvprepro16.so", folder / name); }
	int run(const std::string& test) const
	{
		fs::create_hard_link(program, folder / "tests");
		const std::string command = (folder / "tests").string() + " --gtest_also_run_disabled_tests --gtest_brief=1 --gtest_filter=" + test;
		return std::system(command.c_str());
	}

	const fs::path program = fs::read_symlink("/proc/self/exe");
	const fs::path folder = program.parent_path() / ("other_folder_" + std::to_string(getpid()));
};

TEST_F(OtherFolderTest, MissingLibraries)
{
	EXPECT_EQ(run("InOtherFolder.DISABLED_MissingLibraries"), 0);
}

TEST(InOtherFolder, DISABLED_MissingLibraries)
{
	for (int attempt = 0; attempt < 2; ++attempt)
		EXPECT_EQ(error_of([] { common::get_image_io_table(); }), "error, could not load ThirdPartyImageIO library.");
	const common::BasicImage image(1, 1, common::ImageKind::bitonal);
	const fs::path pgm = fs::read_symlink("/proc/self/exe").replace_extension(".pgm");
	common::save_image_file(image, pgm); // needs no library
	EXPECT_EQ(common::load_image_file(pgm).get_width(), 1);

	const common::PreproFunctionTable& functions = common::load_prepro_library();
	EXPECT_EQ(functions.bi_setup.function, nullptr);
	EXPECT_EQ(error_of([&] { ocr::DeskewedImage(image, functions); }),
		"error, deskew in zorv should be perfromed by zorv an is not available in RNN engine. change your settings");
	EXPECT_EQ(
		error_of([&] { ocr::DespeckledImage(image, functions, 5); }), "error, the pre-processing library has no function despeckl_c_mem");
}

TEST_F(OtherFolderTest, LibrariesWithoutTheFunctions)
{
	put_library("libThirdPartyImageIO.so");
	put_library("libfreetype.so.6");
	EXPECT_EQ(run("InOtherFolder.DISABLED_LibrariesWithoutTheFunctions"), 0);
}

TEST(InOtherFolder, DISABLED_LibrariesWithoutTheFunctions)
{
	for (int attempt = 0; attempt < 2; ++attempt) {
		EXPECT_EQ(error_of([] { common::get_image_io_table(); }), "Fail to get export functions in ThirdPartyImageIO library.");
		EXPECT_EQ(error_of([] { common::get_freetype_table(); }), "Fail to get export functions in freetype library.");
	}
}

int nb_frees = 0;

void count_free(void* block, void (*fallback)(void*))
{
	++nb_frees;
	fallback(block);
}

TEST_F(OtherFolderTest, LibraryUsesTheHooksOfTheHost)
{
	put_library("libuzorvprepro16.so");
	EXPECT_EQ(run("InOtherFolder.DISABLED_LibraryUsesTheHooksOfTheHost"), 0);
}

TEST(InOtherFolder, DISABLED_LibraryUsesTheHooksOfTheHost)
{
	common::allocator_hooks.free = count_free;
	const common::PreproFunctionTable& functions = common::load_prepro_library();
	PreproBinarizer* binarizer = functions.bi_setup(nullptr);
	nb_frees = 0;
	functions.bi_upset(binarizer);
	EXPECT_EQ(nb_frees, 1);
}

TEST_F(OtherFolderTest, TableOfTheHostStandsInPlaceOfTheLibrary)
{
	put_library("libuzorvprepro16.so");
	EXPECT_EQ(run("InOtherFolder.DISABLED_TableOfTheHostStandsInPlaceOfTheLibrary"), 0);
}

TEST(InOtherFolder, DISABLED_TableOfTheHostStandsInPlaceOfTheLibrary)
{
	common::allocator_hooks.free = count_free;
	common::PreproFunctionTable table;
	table.prepro_redefine_free.function = [](common::FreeHook /*hook*/) { ADD_FAILURE() << "the host has set its hooks itself"; };
	common::set_prepro_table(table);
	EXPECT_EQ(common::load_prepro_library().prepro_redefine_free.function, table.prepro_redefine_free.function);
	EXPECT_EQ(common::load_prepro_library().bi_setup.function, nullptr);
}

}
