#include "foundation/util/allocator_hooks.hpp"
#include "tests/support/model_files.hpp"

#include <gtest/gtest.h>

namespace {

using namespace test_support;

std::size_t nb_allocated_bytes = 0;

// A file is outside input: whatever it holds, reading fails or gives objects that are sound, and takes little memory.
class DamagedFileTest : public testing::TestWithParam<bool>
{
public:
	DamagedFileTest()
	{
		common::allocator_hooks.malloc = [](std::size_t size, void* (*fallback)(std::size_t)) {
			nb_allocated_bytes += size;
			return fallback(size);
		};
	}
	~DamagedFileTest() override { common::allocator_hooks = common::default_allocator_hooks; }

protected:
	static bool is_read(std::string_view file)
	{
		constexpr std::size_t much_memory = 3'000'000;
		nb_allocated_bytes = 0;
		std::shared_ptr<ocr::OCREngine> engine;
		const std::string error = error_of([&] { GetParam() ? read_xml(file, engine) : read_binary(file, engine); });
		EXPECT_LT(nb_allocated_bytes, much_memory);
		return error == "no error";
	}

	std::shared_ptr<ocr::OCREngine> engine = make_graph();
	std::string file = GetParam() ? write<common::XmlWriter>(engine) : write<common::BinaryWriter>(engine);
};

INSTANTIATE_TEST_SUITE_P(, DamagedFileTest, testing::Bool(), [](const auto& test) { return test.param ? "Xml" : "Binary"; });

TEST_P(DamagedFileTest, AFileThatWasCutShortIsRefused)
{
	const std::size_t end = GetParam() ? file.rfind('>') : file.size() - 1; // the last byte that counts
	ASSERT_TRUE(is_read(std::string_view(file).substr(0, end + 1)));
	for (std::size_t size = 0; size <= end; ++size)
		EXPECT_FALSE(is_read(std::string(file, 0, size))) << size; // a string of its own shows a sanitizer the end
}

TEST_P(DamagedFileTest, AChangedByteDoesNoHarm)
{
	int nb_read = 0;
	for (std::size_t i = 0; i < file.size(); ++i) {
		for (const int change : {0x01, 0xFF}) {
			std::string damaged = file;
			damaged[i] = static_cast<char>(damaged[i] ^ change);
			nb_read += is_read(damaged) ? 1 : 0;
		}
	}
	EXPECT_GT(nb_read, 0);
}

}
