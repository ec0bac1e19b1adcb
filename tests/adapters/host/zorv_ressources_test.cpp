#include "adapters/host/host_callbacks.hpp"
#include "adapters/host/zorv_ressources.hpp"
#include "tests/adapters/host/fake_host.hpp"
#include "tests/support/error_of.hpp"
#include "tests/support/files.hpp"

#include <gtest/gtest.h>

#include <array>

namespace {

using common::ZORVRessources;
using Calls = std::vector<std::string>;

const common::ZorvFunctionTable functions = fake_host::make_functions();

class ZORVRessourcesTest : public testing::Test
{
protected:
	ZORVRessourcesTest()
	{
		fake_host::reset();
		for (const char* file : {"latin.ocr", "eng.qlex", "asian", "jxocr"})
			test_support::write_file(folder.path / file, "");
	}

	std::unique_ptr<ZORVRessources> load(const common::ZorvFunctionTable& host = functions) const
	{
		const common::ZorvFiles files = {.english_words = true, .asian_engine = "asian", .jxocr_engine = "jxocr"};
		return std::make_unique<ZORVRessources>(host, files, std::vector{folder.path});
	}

	const test_support::TemporaryFolder folder;
};

TEST_F(ZORVRessourcesTest, EndWhatTheyLoaded)
{
	std::unique_ptr<ZORVRessources> ressources = load();
	EXPECT_EQ(ressources->nop_lexicon, nullptr);
	EXPECT_EQ(fake_host::nb_users, 1);
	fake_host::calls.clear();
	ressources.reset();
	EXPECT_EQ(fake_host::calls,
		(Calls{"zorvD_destroy_asian_ocr", "zorvD_free_asian_library", "destroy_jxocr", "free_jxocr_library", "zorvD_destroy_lex",
			"zorvD_free_vexalex", "zorvD_destroy_ocr"}));
	EXPECT_EQ(fake_host::nb_users, 0);
}

TEST_F(ZORVRessourcesTest, AFailureLeavesNothingLoaded)
{
	const std::string path = folder.path.string();
	const struct
	{
		const char* function;
		std::string text;
		Calls ended;
	} cases[] = {
		{"zorvD_load_ocr", "error, could not load latin engine file : " + path + "/latin.ocr", {}},
		{"zorvD_load_vexalex", "error while loading vexalex dll : dll was found here :vexalex.dll", {"zorvD_destroy_ocr"}},
		{"zorvD_load_lex", "error while loading lexcion file : " + path + "/eng.qlex", {"zorvD_free_vexalex", "zorvD_destroy_ocr"}},
		{"zorvD_load_asian_library_v2", "error while loading asian lib : uzorvasian216.dll",
			{"zorvD_destroy_lex", "zorvD_free_vexalex", "zorvD_destroy_ocr"}},
		{"zorvD_load_asian_ocr_v2", "error, could not load asian engine file : " + path + "/asian",
			{"zorvD_free_asian_library", "zorvD_destroy_lex", "zorvD_free_vexalex", "zorvD_destroy_ocr"}},
		{"load_jxocr_library", "Error while running load_latin_rnn_library",
			{"zorvD_destroy_asian_ocr", "zorvD_free_asian_library", "zorvD_destroy_lex", "zorvD_free_vexalex", "zorvD_destroy_ocr"}},
		{"load_jxocr", "error, could not load jxocr engine file : " + path + "/jxocr",
			{"zorvD_destroy_asian_ocr", "zorvD_free_asian_library", "free_jxocr_library", "zorvD_destroy_lex", "zorvD_free_vexalex",
				"zorvD_destroy_ocr"}},
	};
	for (const auto& [function, text, ended] : cases) {
		fake_host::reset();
		fake_host::answers[function] = 1;
		EXPECT_EQ(test_support::error_of([&] { load(); }), text);
		Calls& calls = fake_host::calls;
		calls.erase(calls.begin(), std::ranges::find(calls, function) + 1);
		EXPECT_EQ(calls, ended) << function;
		EXPECT_EQ(fake_host::nb_users, 0);
	}
	fake_host::answers = {{"zorvD_load_ocr", 2}};
	EXPECT_EQ(test_support::error_of([&] { load(); }), "error in zorv  owner =7 severity =0 code =0");
	EXPECT_EQ(test_support::error_of([&] { load({}); }), "error, the host's OCR library has no function zorvD_load_ocr");
}

// Each library of a host counts by itself.
TEST_F(ZORVRessourcesTest, ShareOneLexiconLibraryUntilTheLastOneGoes)
{
	std::unique_ptr<ZORVRessources> first = load();
	std::unique_ptr<ZORVRessources> second = load();
	EXPECT_EQ(first->lexicon_library, second->lexicon_library);
	EXPECT_EQ(std::ranges::count(fake_host::calls, "zorvD_load_vexalex"), 1);

	common::ZorvFunctionTable other_host = functions;
	static std::int32_t other_counter = 0;
	other_host.zorv_get_resources_ref_counter.function = [] { return &other_counter; };
	std::make_unique<ZORVRessources>(other_host, nullptr, nullptr).reset();
	first.reset();
	EXPECT_EQ(std::ranges::count(fake_host::calls, "zorvD_free_vexalex"), 0);

	const ZORVRessources of_host_program(functions, nullptr, nullptr);
	second.reset();
	EXPECT_EQ(std::ranges::count(fake_host::calls, "zorvD_free_vexalex"), 0);
	EXPECT_EQ(fake_host::nb_users, 1);
}

TEST(HostCallbacksTest, TellErrors)
{
	const struct
	{
		std::int32_t owner;
		std::uint32_t severity;
		std::uint32_t code;
		const char* text;
	} cases[] = {
		{0, 0, 0, "error in zorv  owner =0 severity =0 code =0"},
		{-1, 0xFFFFFFFF, 257, "error in zorv  owner =-1 severity =-1 code =257"},
		{6144, 5, 256, " error in zorv: Memory allocation problem"},
		{6144, 5, 259, "error in zorv: Memory re-allocation problem\n"},
		{6144, 5, 288, "error in zorv: File opening problem\n"},
		{6144, 5, 293, "error in zorv: File tell problem\n"},
		{6144, 5, 257, ""},
	};
	for (const auto& [owner, severity, code, text] : cases) {
		std::string error = "an older one";
		EXPECT_EQ(zorv_error_message(&error, owner, severity, code), 0);
		EXPECT_EQ(error, text);
	}
}

TEST(HostCallbacksTest, ReadFiles)
{
	const test_support::TemporaryFolder folder;
	const std::string path = folder.path / "文字.ocr";
	test_support::write_file(path, "abc");
	std::FILE* file = zorv_open_file(path.c_str());
	ASSERT_NE(file, nullptr);
	std::array<char, 8> bytes{};
	EXPECT_EQ(zorv_read_file(file, bytes.data(), -1), 0U);
	EXPECT_EQ(zorv_read_file(file, bytes.data(), 8), 3U);
	EXPECT_STREQ(bytes.data(), "abc");
	EXPECT_EQ(zorv_close_file(file), 0);
	EXPECT_EQ(zorv_open_file("/nowhere"), nullptr);
	EXPECT_EQ(zorv_open_file("\xFF"), nullptr);
}

}
