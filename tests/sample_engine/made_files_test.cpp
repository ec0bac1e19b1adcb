#include "sample_engine/made_files.hpp"
#include "tests/support/files.hpp"

#include <gtest/gtest.h>

#include <stdexcept>

namespace {

TEST(MadeFiles, AreMadeAgainWhenTheirOriginChangedOrTheyWereLeftHalfMade)
{
	const test_support::TemporaryFolder folder;
	const std::filesystem::path record = folder.path / "ja/made_from.txt";
	int nb_made = 0;
	const auto make = [&] { ++nb_made; };
	const auto fail = [] { throw std::runtime_error("no space left"); };
	sample::make_if_changed(record, "old fonts", make);
	sample::make_if_changed(record, "old fonts", make);
	EXPECT_EQ(nb_made, 1);
	sample::make_if_changed(record, "new fonts", make);
	EXPECT_EQ(nb_made, 2);

	// A part of the files may come from the old fonts now.
	EXPECT_THROW(sample::make_if_changed(record, "old fonts", fail), std::runtime_error);
	sample::make_if_changed(record, "new fonts", make);
	EXPECT_EQ(nb_made, 3);
}

}
