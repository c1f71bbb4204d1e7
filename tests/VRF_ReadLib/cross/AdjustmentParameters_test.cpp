/*
 * Checks how an adjustment record is filled from defaults, from a capture's own settings and from
 * saved adjustments. Older files hold floats and texts, which become codes and rationals counted
 * in the steps of the capability data; newer files hold ratios and numbers that go over as they
 * are. The tests build a TaggedFile in memory, fill a record from it and read back the fields.
 */
#include "VRF_ReadLib/cross/AdjustmentParameters.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>

#include "tests/VRF_ReadLib/cross/TaggedFile.h"

namespace {

using namespace EmTagID;
using Record = tagAdjustmentParameters;

constexpr uint32_t Older = 0x20003;

// Compares the parts and not the value, so 5/10 and 1/2 differ and the tests pin down the
// denominator too. EXPECT_EQ would not find this operator, since its lookup does not reach into
// this unnamed namespace.
bool operator==(tagSRATIONAL a, tagSRATIONAL b) {
    return a.iNumerator == b.iNumerator && a.iDenominator == b.iDenominator;
}

// Counts everything in tenths.
tagDllCapabilityData Tenths() {
    tagDllCapabilityData capability{};
    for (auto& triple : capability.aField15) triple.step = {1, 10};
    // The exception to the tenths: these quarter steps turn the 0.75 in the older file into 3/4
    // for srChroma.
    for (auto& triple : capability.aField34) triple.step = {1, 4};
    return capability;
}

TEST(AdjustmentParameters, DefaultsLeaveTheCaptureAlone) {
    TaggedFile file;
    Record record;
    // Values put in beforehand show what gets overwritten: the adjustments return to neutral,
    // while the ISO speed belongs to the capture and has to survive.
    record.srColorExposure = {5, 10};
    record.usColorAdjustG = 1;
    record.uiIsoSpeed = 800;
    record.usCameraType = 24;
    file.rawDataFormat = 41;
    fillAdjustParamDefault(file, record);
    EXPECT_TRUE(record.srColorExposure == (tagSRATIONAL{0, 10}));
    EXPECT_EQ(record.usColorAdjustG, 32768);
    EXPECT_EQ(record.usOption93, 10);
    EXPECT_EQ(record.uiOption84, 0u);
    EXPECT_EQ(record.usCroppedReadout, 1);
    EXPECT_EQ(record.uiIsoSpeed, 800u);
}

TEST(AdjustmentParameters, OlderFilesHoldFloats) {
    TaggedFile file(Older);
    // The two color mode texts disagree on purpose: the label Vivid becomes usColorMode 4, while
    // B&W from the maker note sets usProcessMode to 1.
    file.Set(WhiteBalanceLabel, "Shade").Set(ColorModeLabel, "Vivid").Set(MakerNote + Tag::ColorMode, "B&W");
    // Steps are cut towards zero, so 0.35 gives 3 tenths and -0.35 gives -3. NaN becomes 0, and a
    // value too large stops at INT32_MAX.
    file.Set(OldSetting + 1, 0.35f).Set(OldSetting + 2, -0.35f).Set(OldSetting + 3, NAN).Set(OldSetting + 4, 1e30f);
    // As a float this lies just below 0.7, yet it has to count as 7 tenths and not 6.
    file.Set(OldSetting + 5, 0.7f);
    // Color factors are scaled by 32768: 0.9 gives 29491, and 5.0 is held at 65535.
    file.Set(OldSetting + 7, 0.9f).Set(OldSetting + 9, 5.0f).Set(OldSetting + 0x1D, 2.0f).Set(OldSetting + 0x11, 1.0f);
    file.Set(OldSetting + 0x14, 1.0f).Set(OldSetting + 0x0C, 0.75f);
    // A defringe set: on, hue 18, amount 0.5, fuzziness 0.7.
    const auto bits = static_cast<float>(0x01120500 | 7 << 1);
    // The bits of the float are stored as an integer with their bytes reversed.
    file.Set(OldSetting + 0x15, __builtin_bswap32(std::bit_cast<uint32_t>(bits)));
    const auto others = static_cast<float>(0x01230300 | 9 << 1);
    file.Set(OldSetting + 0x16, __builtin_bswap32(std::bit_cast<uint32_t>(others)));

    Record record;
    fillAdjustParamFromExtHeader(file, Tenths(), record);
    EXPECT_EQ(record.usProcessMode, 1);
    EXPECT_EQ(record.usWhiteBalance, 3);
    EXPECT_EQ(record.usColorMode, 4);
    EXPECT_TRUE(record.srColorExposure == (tagSRATIONAL{3, 10}));
    EXPECT_TRUE(record.srColorContrast == (tagSRATIONAL{-3, 10}));
    EXPECT_TRUE(record.srColorShadow == (tagSRATIONAL{0, 10}));
    EXPECT_TRUE(record.srColorHighlight == (tagSRATIONAL{INT32_MAX, 10}));
    EXPECT_TRUE(record.srColorSaturation == (tagSRATIONAL{7, 10}));
    EXPECT_TRUE(record.srChroma == (tagSRATIONAL{3, 4}));
    EXPECT_EQ(record.usColorAdjustR, 29491);
    EXPECT_EQ(record.usColorAdjustG, 32768);  // not in the file
    EXPECT_EQ(record.usColorAdjustB, 65535);
    EXPECT_EQ(record.bGrain, 1);
    EXPECT_EQ(record.usAberrationMode, 2);
    EXPECT_EQ(record.usDefringeFlags, 3);
    EXPECT_EQ(record.usDefringeHue1, 18);
    EXPECT_TRUE(record.srDefringeAmount1 == (tagSRATIONAL{5, 10}));
    EXPECT_TRUE(record.srDefringeFuzz1 == (tagSRATIONAL{7, 10}));
    EXPECT_EQ(record.usDefringeHue2, 35);
    EXPECT_TRUE(record.srDefringeAmount2 == (tagSRATIONAL{3, 10}));
    EXPECT_TRUE(record.srDefringeFuzz2 == (tagSRATIONAL{9, 10}));
}

// Each number holds its own value: none may turn up in two adjustments.
TEST(AdjustmentParameters, NewerFilesHaveANumberForEach) {
    for (const bool saved : {false, true}) {
        TaggedFile ratios, numbers;
        // The value names its tag: number i appears as i/1000 in one file and as 1000 + i in the
        // other, so the two ranges cannot meet in the list.
        for (uint16_t i = 1; i < 100; ++i) {
            const uint32_t tag = (saved ? Saved1 : Setting) + i;
            ratios.SetSigned(tag, i, 1000);
            numbers.Set(tag, static_cast<uint16_t>(1000 + i));
        }
        if (saved) numbers.Set(Saved1 + 31, std::vector<uint16_t>{1, 2, 3, 4});  // a crop has four
        std::vector<int> found;
        for (const TaggedFile* file : {&ratios, &numbers}) {
            Record record;
            (saved ? fillAdjustParamFromKPX : fillAdjustParamFromExtHeader)(*file, {}, record);
            // Picks out what came from the file by its denominator of 1000 or its range, passing
            // over defaults and other types.
            auto note = [&](const auto& value) {
                using Value = std::remove_cvref_t<decltype(value)>;
                if constexpr (std::is_same_v<Value, tagSRATIONAL>) {
                    if (value.iDenominator == 1000) found.push_back(value.iNumerator);
                } else if constexpr (std::is_same_v<Value, uint16_t>) {
                    if (value > 1000 && value < 1100) found.push_back(value);
                }
            };
#define FIELD(number, type, name, ...) note(record.name);
#include "interface/AdjustmentFields.inc"
        }
        std::ranges::sort(found);
        const auto twice = std::ranges::adjacent_find(found);
        // The message is evaluated on failure alone, so the end iterator is never dereferenced.
        EXPECT_TRUE(twice == found.end()) << saved << ": " << *twice;
        // Guards against passing merely because hardly any values were found.
        EXPECT_GT(found.size(), 40u);
    }
}

TEST(AdjustmentParameters, NewerFilesHoldTheRecordsNumbers) {
    TaggedFile file;
    // A ratio with denominator 0 is replaced by 0/10, whereas 7/10 goes over unchanged.
    file.SetSigned(Setting + 3, 7, 10).SetSigned(Setting + 4, 7, 0).Set(Setting + 0x0B, uint16_t{100});
    file.Set(WhiteBalanceSetting, uint8_t{11}).Set(Setting + 0x24, uint16_t{6500}).Set(Setting + 0x21, uint16_t{300});
    file.Set(MakerNote + Tag::ColorMode, "no such mode");
    Record record;
    fillAdjustParamFromExtHeader(file, {}, record);
    // A color mode text that is not known gives 65535 here and leaves usColorMode at 0.
    EXPECT_EQ(record.usProcessMode, 65535);
    EXPECT_EQ(record.usWhiteBalance, 11);
    EXPECT_EQ(record.usColorMode, 0);
    EXPECT_TRUE(record.srColorExposure == (tagSRATIONAL{7, 10}));
    EXPECT_TRUE(record.srColorContrast == (tagSRATIONAL{0, 10}));
    EXPECT_EQ(record.usColorAdjustR, 100);
    EXPECT_TRUE(record.srColorTemperature == (tagSRATIONAL{6500, 1}));
    EXPECT_EQ(record.usCropRight, 300);
}

TEST(AdjustmentParameters, SavedAdjustmentsHaveATonecurveForEachProcess) {
    for (const bool monochrome : {false, true}) {
        TaggedFile file;
        // Bit 1 of the mark bits makes the saved adjustments monochrome.
        file.Set(MarkBits, uint32_t{monochrome ? 2u : 0u}).Set(Ifd0 + Tag::Make, "KESTA");
        file.SetSigned(Saved1 + 9, 4, 10).Set(Saved1 + 31, std::vector<uint16_t>{10, 20});
        // Both curves are in the file, 50 with shadows 1/10 and 60 with shadows 2/10, so the
        // result shows which one the process selected.
        file.Set(Saved1 + 65, uint8_t{50}).Set(Saved1 + 74, uint8_t{60});
        file.SetSigned(Saved1 + 69, 1, 10).SetSigned(Saved1 + 78, 2, 10);
        Record record;
        fillAdjustParamFromKPX(file, {}, record);
        EXPECT_EQ(record.usProcessMode, monochrome);
        EXPECT_TRUE(record.srColorFillLight == (tagSRATIONAL{4, 10}));
        EXPECT_EQ(record.usCropLeft, 10);
        EXPECT_EQ(record.usCropTop, 20);
        EXPECT_EQ(record.usCropBottom, 10);
        EXPECT_EQ(record.usToneCurve1, monochrome ? 60 : 50);
        EXPECT_TRUE(record.srToneCurveShadows == (tagSRATIONAL{monochrome ? 2 : 1, 10}));
    }
}

}  // namespace
