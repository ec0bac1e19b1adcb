#include "asian_ocr/asian_ocr.h"

#include <gtest/gtest.h>

namespace {

TEST(KalvaneExportsTest, TellWhyALibraryCannotBeOpened)
{
	testing::internal::CaptureStdout();
	EXPECT_EQ(load_kalvane_libraries("/nowhere", "missing.dll"), ASIAN_RECOGNIZER_LIBRARY_FAILED);
	EXPECT_EQ(testing::internal::GetCapturedStdout(), "error while loading kalvane library : Could not open lib missing.dll\n");
	EXPECT_EQ(close_kalvane_libraries(), ASIAN_OK);
	EXPECT_EQ(load_kalvane_libraries(nullptr, nullptr), ASIAN_OK);
	EXPECT_EQ(load_kalvane_libraries("/nowhere", "missing.dll"), ASIAN_OK) << "one is open already";
	EXPECT_EQ(close_kalvane_libraries(), ASIAN_OK);
}

}
