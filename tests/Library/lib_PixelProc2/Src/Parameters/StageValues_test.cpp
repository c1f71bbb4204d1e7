#include "Library/lib_PixelProc2/Src/Parameters/StageValues.h"

#include <gmock/gmock.h>

#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustValues.h"

namespace {

// Every field holds its own number, so that a value tells which field it came from.
void Number(tagSRATIONAL& field, int number) { field = {number, 1}; }
void Number(uint16_t& field, int number) { field = static_cast<uint16_t>(number); }
template <class Other>
void Number(Other&, int) {}

tagAdjustmentParameters NumberedRecord() {
    tagAdjustmentParameters record;
#define FIELD(number, type, name, offset, value, ...) Number(record.name, number);
#include "interface/AdjustmentFields.inc"
    return record;
}

TEST(StageValues, ComeFromTheColourOrTheMonochromeGroup) {
    struct {
        double StageValues::*value;
        double colour, monochrome;
    } const cases[] = {
        {&StageValues::m_dChroma, 34, 0},      {&StageValues::m_dLuma, 35, 37},
        {&StageValues::m_dLuma2, 36, 38},      {&StageValues::m_dResidual, 85, 86},
        {&StageValues::m_dCAAmount, 40, 0},    {&StageValues::m_dCARed, 41, 0},
        {&StageValues::m_dCABlue, 42, 0},      {&StageValues::m_dSharpness, 20, 26},
        {&StageValues::m_dSaturation, 19, 0},  {&StageValues::m_dGrainSize, 0, 54},
        {&StageValues::m_dHighB, 28, 1},       {&StageValues::m_dGrainSoftness, 0, 55},
        {&StageValues::m_dLVAmount, 0, 58},    {&StageValues::m_dLVMidPoint, 0, 57},
        {&StageValues::m_dShadows, 17, 24},    {&StageValues::m_dContrast, 16, 23},
        {&StageValues::m_dExposure, 15, 22},   {&StageValues::m_dRetinex, 21, 27},
        {&StageValues::m_dHighlights, 18, 25},
    };
    StageValues colour, monochrome;
    colour.Take(NumberedRecord(), false);
    monochrome.Take(NumberedRecord(), true);
    for (const auto& c : cases) {
        EXPECT_EQ(colour.*c.value, c.colour);
        EXPECT_EQ(monochrome.*c.value, c.monochrome);
    }
    EXPECT_EQ(colour.m_cfColorAdjust.b * 32768, 31);
    EXPECT_EQ(monochrome.m_cfColorAdjust.b * 32768, 61);
    EXPECT_EQ(colour.m_cfMix.r, 0);
    EXPECT_EQ(monochrome.m_cfMix.r * 32768, 50);
    EXPECT_EQ(colour.m_Magenta.m_dHue, 0.47);
    EXPECT_EQ(colour.m_Magenta.m_dThird, 49);
    EXPECT_EQ(monochrome.m_Magenta.m_dThird, 0);
    EXPECT_THAT(colour.m_ToneCurve.m_adAmount, testing::ElementsAre(100, 99, 88, 87));
    EXPECT_EQ(colour.m_ToneCurve.m_usMode, 109);
    EXPECT_THAT(colour.m_ToneCurve.m_ausEnd, testing::ElementsAre(118, 119, 120, 121));
}

TEST(StageValues, MeasuredOnesComeBack) {
    const AutoAdjustValues measured = {1, 2, 3, 4, 5, 6, 7};
    for (bool monochrome : {false, true}) {
        tagAdjustmentParameters record = NumberedRecord();
        SetMeasuredValues(record, measured, monochrome);
        StageValues values;
        values.Take(record, monochrome);
        EXPECT_NEAR(values.m_dExposure, measured.m_dExposure, 1e-3);
        EXPECT_NEAR(values.m_dContrast, measured.m_dContrast, 1e-3);
        EXPECT_NEAR(values.m_dHighlights, measured.m_dHighlight, 1e-3);
        EXPECT_NEAR(values.m_dShadows, measured.m_dShadow, 1e-3);
        EXPECT_NEAR(values.m_dSaturation, monochrome ? 0 : measured.m_dSaturation, 1e-3);
        EXPECT_NEAR(values.m_dSharpness, measured.m_dSharpness, 1e-3);
        EXPECT_NEAR(values.m_dRetinex, measured.m_dFillLight, 1e-3);
        EXPECT_THAT(values.m_ToneCurve.m_adAmount, testing::Each(0));
    }
}

TEST(StageValues, FollowTheirSwitches) {
    tagAdjustmentParameters record;
    StageValues values;
    for (uint16_t mode : {0, 1, 2, 3}) {
        record.usAberrationMode = record.usDefringeFlags = mode;
        values.Take(record, false);
        EXPECT_EQ(values.m_bCA, mode == 1 || mode == 2);
        EXPECT_EQ(values.m_bCAAuto, mode == 2);
        EXPECT_EQ(values.m_Green.m_bOn, mode == 1 || mode == 3);
        EXPECT_EQ(values.m_Magenta.m_bOn, mode == 2 || mode == 3);
    }
    record.usAberrationMode = 2;
    record.usWhiteBalance = 9;
    record.usDefringeHue1 = static_cast<uint16_t>(-50);
    record.usDefringeHue2 = kNoDefringeHue;
    record.usColorAdjustR = 1;  // no adjustment, whatever the others say
    record.usColorAdjustB = 5;
    values.Take(record, false);
    EXPECT_FALSE(values.m_bCA);
    EXPECT_EQ(values.m_Green.m_dHue, -0.5);
    EXPECT_TRUE(values.m_Green.m_bOn);
    EXPECT_FALSE(values.m_Magenta.m_bOn);
    EXPECT_EQ(values.m_cfColorAdjust.b, 1);
}

}  // namespace
