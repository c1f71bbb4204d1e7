/*
 * Checks the text that debugLUT writes for tables and for lists of points, as well as its return
 * value, by reading the result back.
 */
#include "Library/lib_PixelProc2/Src/TransformColor/Earlier/DebugLUT.h"

#include <gtest/gtest.h>

#include <fstream>

#include "tests/kit/TempFolder.h"

TEST(DebugLUT, WritesALineForEachEntry) {
    const TempFolder temp;
    const std::string path = temp.Path("lut");
    unsigned short entries[] = {0, 10, 20, 30}, others[4] = {};
    const FPixelProc2::FLUTTemplate<unsigned short, FColorUInt16> one(entries, 4);
    // The other channels hold zeros, yet the expected text is that of the single table: the first
    // channel alone is written.
    const FPixelProc2::FCLUTTemplate<unsigned short, FColorUInt16> three(entries, others, others, 4);
    // The same path serves every call, so each must replace the earlier text.
    auto written = [&](int status) {
        EXPECT_EQ(status, 0);
        std::ifstream file(path);
        return std::string{std::istreambuf_iterator<char>(file), {}};
    };
    EXPECT_EQ(written(debugLUT(one, path.c_str())), "0,0\n1,10\n2,20\n3,30\n");
    EXPECT_EQ(written(debugLUT(three, path.c_str())), "0,0\n1,10\n2,20\n3,30\n");
    EXPECT_EQ(written(debugLUT(std::vector<ToneCurveEditor::Point>{{0, 0}, {1285, 0.5f}}, path.c_str())),
              "x,y\n0,0\n1285,0.5\n");
    // The folder does not exist, so opening fails and 1 is returned.
    EXPECT_EQ(debugLUT(one, temp.Path("none/lut").c_str()), 1);
}
