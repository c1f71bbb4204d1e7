/*
 * Checks that the folder getCurrentDirA reports holds the test program, and that floatParse reads
 * decimal numbers.
 */
#include "VRF_ReadLib/cross/Compatible.h"

#include <gtest/gtest.h>

#include <filesystem>

TEST(Compatible, PluginFolderHoldsItsFile) {
    const std::string folder = getCurrentDirA();
    EXPECT_TRUE(folder.ends_with("/"));
    EXPECT_TRUE(std::filesystem::exists(folder + "test_VRF_ReadLib_cross")) << folder;
}

TEST(Compatible, DecimalNumbersParseWithPointOrComma) {
    // Leading spaces, a plus sign and trailing text are accepted. Text without a number, infinity
    // and values too large for a float are refused.
    struct Case {
        const char* text;
        bool parsed;
        float value;
    };
    for (const Case& c : {Case{"3.5", true, 3.5f},
                          {"3,5", true, 3.5f},
                          {" +0,25 EV", true, 0.25f},
                          {"-7", true, -7.f},
                          {"", false, 0.f},
                          {"EV", false, 0.f},
                          {"1e99", false, 0.f},
                          {"inf", false, 0.f}}) {
        // Starts at 9 to show that a failed parse writes 0 and does not leave the old value.
        float value = 9;
        EXPECT_EQ(floatParse(c.text, value), c.parsed) << c.text;
        EXPECT_EQ(value, c.value) << c.text;
    }
}
