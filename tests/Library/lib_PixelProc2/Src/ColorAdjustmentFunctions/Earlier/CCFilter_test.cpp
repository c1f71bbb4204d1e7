/*
 * Checks how colour gains are told as cyan, magenta and yellow filters, as numbers and as text,
 * and how both are read back into gains. It also makes sure that the built engine libraries export
 * these functions.
 */
#include "Library/lib_PixelProc2/Src/ColorAdjustmentFunctions/Earlier/CCFilter.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

// A filter is about 100 * log10(largest gain / gain): 0.5 against 1 gives 30. The largest channel
// gets none, so at most two appear in the text. A gain of 0 ends at the integer limit, unless all
// are 0.
TEST(CCFilter, GainsAreToldAsFilters) {
    const struct {
        FColorFloat gains;
        FColorInt filter;
        const char* text;
    } cases[] = {{{1, 1, 1}, {0, 0, 0}, "0"},
                 {{1, 0.5, 1}, {0, 30, 0}, "30M"},
                 {{2, 1, 1}, {0, 30, 30}, "30M+30Y"},
                 {{1, 0.2, 0.9}, {0, 70, 4}, "70M+4Y"},
                 {{0.5, 0.8, 1}, {30, 9, 0}, "30C+9M"},
                 {{0.1, 1, 0.01}, {100, 0, 200}, "100C+200Y"},
                 {{0, 1, 0}, {2147483647, 0, 2147483647}, "2147483647C+2147483647Y"},
                 {{0, 0, 0}, {0, 0, 0}, "0"}};
    for (const auto& c : cases) {
        // Just enough for the longest text here: 23 characters and the closing zero.
        char text[24];
        RGBGainsToCCString(c.gains, text);
        EXPECT_STREQ(text, c.text);
        EXPECT_EQ(RGBGainsToCMYFilter(c.gains), c.filter) << c.text;
        EXPECT_EQ(CCStringToRGBGains(text), CMYFilterToRGBGains(c.filter)) << c.text;
    }
}

TEST(CCFilter, FiltersAreReadAsGains) {
    // Without a plus the digits run on, so "30C10M" means 3010 M; a repeated letter replaces the
    // earlier number instead of adding to it.
    const struct {
        const char* text;
        FColorInt filter;
    } cases[] = {{"30C+10M", {30, 10, 0}}, {"30C10M", {30, 3010, 0}}, {"5Y+7Y", {0, 0, 7}}, {"", {0, 0, 0}}};
    for (const auto& c : cases) EXPECT_EQ(CCStringToRGBGains(c.text), CMYFilterToRGBGains(c.filter)) << c.text;
    const FColorFloat gains = CMYFilterToRGBGains({30, 10, 0});
    // 10 to the power of -30 / 100 is 0.501187.
    EXPECT_NEAR(gains.r, 0.501187, 1e-6);
    EXPECT_NEAR(gains.g, 0.794328, 1e-6);
    EXPECT_EQ(gains.b, 1);
}

TEST(CCFilter, BothEnginesOfferIt) {
    for (const char* path : {PRODUCT_DIR "/Sensor/pellion_engine.dylib", PRODUCT_DIR "/Sensor/corvel_engine.dylib"}) {
        void* library = dlopen(path, RTLD_NOW);
        ASSERT_TRUE(library) << dlerror();
        for (const char* name :
             {"RGBGainsToCMYFilter", "CMYFilterToRGBGains", "RGBGainsToCCString", "CCStringToRGBGains"}) {
            // dlsym looks up the plain name, so the functions need C linkage.
            EXPECT_TRUE(dlsym(library, name)) << name;
        }
        dlclose(library);
    }
}
