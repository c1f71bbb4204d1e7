/*
 * Tests the reading of one number per line from a text file. A comment line is consumed but yields
 * false, and a missing file does too.
 */
#include "Library/lib_PixelProc2/Src/Parameters/Earlier/NumberLines.h"

#include <gtest/gtest.h>

#include <fstream>

#include "Library/lib_FileIO/Src/FFileInput.h"
#include "tests/kit/TempFolder.h"

namespace {

TEST(NumberLines, CommentsAreNone) {
    TempFolder folder;
    const std::string path = folder.Path("settings");
    std::ofstream(path) << "% gains\n1.5\nnone\n42\n";
    FFileInput file(path.c_str(), FFileInput::Text);
    double value = 7;
    unsigned int number = 7;
    EXPECT_FALSE(GetLineFloat(&file, value));
    EXPECT_EQ(value, 7);
    EXPECT_TRUE(GetLineFloat(&file, value));
    EXPECT_EQ(value, 1.5);
    // A line without a number still counts as read, but leaves the value of the line before.
    EXPECT_TRUE(GetLineFloat(&file, value));
    EXPECT_EQ(value, 1.5);
    EXPECT_TRUE(GetLineInt(&file, number));
    EXPECT_EQ(number, 42u);
    EXPECT_FALSE(GetLineInt(nullptr, number));
}

}  // namespace
