#include "Library/lib_PixelProc2/Src/Parameters/ReportStatsX.h"

#include <gtest/gtest.h>

#include <string>

#include "Library/lib_Util/Src/FDebug.h"
#include "tests/kit/Pictures.h"

namespace {

TEST(ReportStatsX, PrintsOneLine) {
    static std::string heard;
    const auto picture = Paint<FPixelClassFlt32RGB>(5, 4, [](int x, int y, int channel) {
        return x == 0 || y == 0 ? 30000.0 : channel * 1000 + 10 * x + 0.75;  // outside the margin, or not
    });
    ReportStatsX("chroma", picture, 1);
    EXPECT_EQ(heard, "");
    SetDebugListener([](const char* text) { heard += text; });
    ReportStatsX("chroma", picture, 1);
    ReportStatsX("none", Paint<FPixelClass48SRGB>(2, 2, Flat{-5}), 1);
    SetDebugListener(nullptr);
    EXPECT_EQ(heard,
              "***** chroma; cfMinPix = 10 1000 1000; \ncfMaxPix = 30 1030 2030; cfAvgPix = 20 1020 2020\n"
              "***** none; cfMinPix = 1000 1000 1000; \ncfMaxPix = -1000 -1000 -1000; cfAvgPix = 0 0 0\n");
}

}  // namespace
