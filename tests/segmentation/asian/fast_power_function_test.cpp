#include "foundation/util/fast_power.hpp"
#include "segmentation/asian/segmentor_resources.hpp"
#include "serialization/model_file_writer.hpp"
#include "tests/segmentation/asian/power_function.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

#include <limits>

namespace {

using common::FastPowerFunction;

TEST(FastPowerFunction, ReadsTheTablesAsFarAsTheyReach)
{
	FastPowerFunction function;
	function.y = -2.0;
	function.multiplicatorFactor = 3.0;
	function.lastXInFirstArray = 20;
	function.firstArray.assign(21, 0.5);
	function.firstArray.back() = 0.25;
	function.maxXForFastComputation = 48.0;
	function.secondArray = {1.0, 2.0, 3.0, 4.0};
	EXPECT_EQ(function(20.0), 0.25);
	EXPECT_EQ(function(20.5), 2.0);
	EXPECT_EQ(function(48.0), 4.0);
	EXPECT_EQ(function(49.0), 3.0 / common::fast_power(49.0, 2.0));
	function.y = 2.0;
	EXPECT_EQ(function(49.0), 3.0 * common::fast_power(49.0, 2.0));
}

TEST(FastPowerFunction, SampleIsOneOverX)
{
	const auto inverse = test_support::make_inverse_power();
	for (const double x : {1.0, 1600.0, 1616.0, 1048576.0, 3000000.0})
		EXPECT_NEAR((*inverse)(x)*x, 1.0, 1e-9) << x;
}

TEST(FastPowerFunction, RefusesShortTables)
{
	const test_support::TemporaryFolder folder;
	const std::filesystem::path path = folder.path / "short.bin";
	const auto load = [&](std::int32_t last, double max) {
		FastPowerFunction function;
		function.firstArray = {1.0, 1.0};
		function.secondArray = {1.0, 1.0};
		function.lastXInFirstArray = last;
		function.maxXForFastComputation = max;
		common::write_ressource_file(path, function);
		return test_support::error_of([&] { FastPowerFunction::load(path); });
	};
	const std::string refusal = "the tables of the power function are too short in the file " + path.string();
	EXPECT_EQ(load(1, 31.0), "no error");
	EXPECT_EQ(load(2, 31.0), refusal);
	EXPECT_EQ(load(-1, 31.0), refusal);
	EXPECT_EQ(load(1, 32.0), refusal);
	EXPECT_EQ(load(1, -1.0), refusal);
	EXPECT_EQ(load(1, std::numeric_limits<double>::quiet_NaN()), refusal);
}

TEST(NearestNeighborRessourcesManager, KeepsWhatItHasReadButNoFailure)
{
	const test_support::TemporaryFolder folder;
	const std::filesystem::path path = folder.path / "power.bin";
	ocr_asian::NearestNeighborRessourcesManager manager;
	EXPECT_EQ(test_support::error_of([&] { manager.get_fast_power_function(path); }), "The file " + path.string() + "does not exist\n");
	FastPowerFunction function;
	function.lastXInFirstArray = 1;
	common::write_ressource_file(path, function);
	for (int attempt = 0; attempt < 2; ++attempt)
		EXPECT_NE(test_support::error_of([&] { manager.get_fast_power_function(path); }), "no error");
	function.firstArray = {1.0, 1.0};
	function.secondArray = {1.0};
	common::write_ressource_file(path, function);
	const auto first = manager.get_fast_power_function(path);
	EXPECT_EQ(manager.get_fast_power_function(path), first);
}

}
