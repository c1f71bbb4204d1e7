/*
 * Checks how SettingsOf turns the codes of a request and its record into settings: names, degrees,
 * output format and whether a point was picked. The tests change an AskedPicture and assign the
 * result of SettingsOf to its settings, without calling Take. Settings are a snapshot, so
 * SettingsOf has to run again after each change of the request.
 */
#include "Library/lib_ImageProc/Src/JobSettings.h"

#include <gtest/gtest.h>

#include "tests/Library/lib_ImageProc/Src/AskedPicture.h"

namespace {

TEST(RequestSettings, ReadTheCodesOfARecord) {
    // One number goes into four fields at once, and each reads it by its own list: 6 is 90
    // degrees, Fluorescent and Portrait, but no special colour space. Codes that a list does not
    // know fall back to 0 degrees, colour space 2, Auto or Standard, as 12 does for the white
    // balance.
    struct {
        uint16_t code, degrees;
        uint32_t colourSpace;
        const char *whiteBalance, *colourMode;
    } const cases[] = {
        {0, 0, 2, "Auto", "Standard"},         {1, 0, 2, "Auto", "Sepia"},
        {3, 180, 4, "Shade", "Standard"},      {5, 0, 11, "Incandescent", "Neutral"},
        {6, 90, 2, "Fluorescent", "Portrait"}, {8, 270, 2, "Custom", "LCBlue"},
        {11, 0, 2, "ColorTemp", "LCYellow"},   {12, 0, 2, "Auto", "Cinema"},
        {258, 0, 3, "Auto", "Standard"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.code);
        AskedPicture asked(37);
        asked.record.usOrientation = asked.record.usWhiteBalance = asked.record.usColorMode = c.code;
        asked.record.uiColorSpace = c.code;
        asked.settings = SettingsOf(asked.request);
        EXPECT_EQ(asked.settings.m_uiRotate, c.degrees);
        EXPECT_EQ(asked.settings.m_uiColorSpace, c.colourSpace);
        EXPECT_STREQ(asked.settings.m_usWBName.GetASCIIString(), c.whiteBalance);
        EXPECT_STREQ(asked.settings.m_usColorModeName.GetASCIIString(), c.colourMode);
        // Black and white replaces both names, yet m_eWB keeps the code of the record.
        asked.request.m_bBnW = true;
        asked.settings = SettingsOf(asked.request);
        EXPECT_STREQ(asked.settings.m_usWBName.GetASCIIString(), "Auto");
        EXPECT_STREQ(asked.settings.m_usColorModeName.GetASCIIString(), "Standard");
        EXPECT_EQ(asked.settings.m_eWB, c.code);
    }
}

TEST(RequestSettings, KeepNothingOfTheRequestBefore) {
    AskedPicture asked(37, MODE_NEXT_STRIP, true);
    asked.request.m_uiOutputBitDepth = 16;
    asked.settings = SettingsOf(asked.request);
    EXPECT_EQ(asked.settings.m_uiOutFormat, 3u);
    EXPECT_TRUE(asked.settings.IsLow());
    // The second call must reset what the first one set: 8 bits give format 2 again, and an
    // unknown size mode counts as not low.
    asked.request.m_uiOutputBitDepth = 8;
    asked.record.uiImageSizeMode = 0;  // unknown
    asked.settings = SettingsOf(asked.request);
    EXPECT_EQ(asked.settings.m_uiOutFormat, 2u);
    EXPECT_FALSE(asked.settings.IsLow());
}

TEST(RequestSettings, KnowAPickedPoint) {
    // For AutoAdjust a point counts when both coordinates are above 0, so 0, 5 is none.
    // GrayBalance accepts even 0, 0, and Develop ignores the point.
    struct {
        uint32_t type;
        float x, y;
        bool picked;
    } const cases[] = {{FIPManagerRequest::AutoAdjust, 0, 5, false},
                       {FIPManagerRequest::AutoAdjust, 5, 5, true},
                       {FIPManagerRequest::AutoAdjust, -1, -1, false},
                       {FIPManagerRequest::GrayBalance, 0, 0, true},
                       {FIPManagerRequest::Develop, 5, 5, false}};
    for (const auto& c : cases) {
        AskedPicture asked(37);
        asked.request.m_uiType = c.type;
        asked.request.m_fPickedX = c.x;
        asked.request.m_fPickedY = c.y;
        asked.settings = SettingsOf(asked.request);
        EXPECT_EQ(asked.settings.m_bPickedPoint, c.picked) << "type " << c.type << " at " << c.x << ", " << c.y;
    }
}

}  // namespace
