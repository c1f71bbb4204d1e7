/*
 * Tests the scores that decide how strongly noise and defective pixels are treated. Exposure time,
 * temperature and ISO come from the calibration data; the scores select strengths and levels, with
 * fallbacks for values out of range or unknown.
 */
#include "Library/lib_PixelProc2/Src/Parameters/ImageScores.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <cmath>

#include "tests/kit/Calibration.h"

namespace {

TEST(ImageScores, StepsOfTheNoiseSlider) {
    // Halves round away from zero, and the result is held between 0 and 4. NaN counts as 0.
    const struct {
        float value;
        int index;
    } cases[] = {{0, 0}, {1.49f, 1}, {2.5f, 3}, {4.4f, 4}, {10, 4}, {-3, 0}, {NAN, 0}, {INFINITY, 4}};
    for (auto [value, index] : cases) EXPECT_EQ(NoiseLevelIndex(value), index) << value;
    EXPECT_EQ(ROUND(-2.5f), -3);
}

// The score is the exposure in milliseconds, and 8 degrees more double it. A second frame adds
// 250: 159750 becomes 160000. A count of 65535 adds nothing. Strength begins only above 160000; if
// the noise has been reduced already, the score is still reported but the strength stays 0.
TEST(ImageScores, LongExposuresNeedMoreNoiseReduction) {
    const struct {
        const char* what;
        float seconds, temperature, iso;
        uint16_t frames;
        bool reduced;
        float score, strength, first, second;
    } cases[] = {{"at the limit", 160, 0, 100, 1, false, 160000, 0, 0.1f, 0.5f},
                 {"longer", 320, 0, 100, 1, false, 320000, 0.6f, 0.05f, 0.007f},
                 {"much longer", 480, 0, 100, 1, false, 480000, 1, 0.05f, 0.007f},
                 {"warm", 160, 8, 100, 1, false, 320000, 0.6f, 0.05f, 0.007f},
                 {"beyond the highest ISO", 320, 0, 12800, 1, false, 320000, 0.6f, 0.05f, 0.045388f},
                 {"reduced", 320, 0, 100, 1, true, 320000, 0, 0.1f, 0.5f},
                 {"burst", 159.75f, 0, 100, 2, false, 160000, 0, 0.1f, 0.5f},
                 {"unknown count", 100, 0, 100, 65535, false, 100000, 0, 0.1f, 0.5f}};
    for (const auto& [what, seconds, temperature, iso, frames, reduced, value, strength, first, second] : cases) {
        Calibration camera;
        camera.Put<float>("CaptureShutter", {seconds * 1e6f}).Put<float>("SensorTemperature", {temperature});
        camera.Put<float>("CaptureISO", {iso});
        const ImageScore score = CalculatedImgSore(camera, frames, reduced, 2);
        EXPECT_FLOAT_EQ(score.m_fScore, value) << what;
        EXPECT_FLOAT_EQ(score.m_fStrength, strength) << what;
        EXPECT_FLOAT_EQ(score.m_afBFNoiseScaling[0], first) << what;
        EXPECT_FLOAT_EQ(score.m_afBFNoiseScaling[1], second) << what;
        EXPECT_EQ(score.m_afBFNoiseScaling[2], 0.5f) << what;
        EXPECT_EQ(score.m_fLevelValue, 0.5f) << what;
    }
}

TEST(ImageScores, ShowWhichDefectsAreSeen) {
    // Each row holds a temperature, the longest exposure in milliseconds and the badness up to
    // there. So 300 ms still gets 6, and 301 ms falls to the row of 400 with 5.
    const std::vector<float> own = {0, 800, 4, 0, 400, 5, 0, 300, 6, 0, 250, 7};
    // The offset is subtracted from the badness and the result stops at 0: 3 - 1 = 2, but 2 - 9
    // gives 0. A negative offset raises it, 2 + 1 = 3, except that a badness of 0 stays 0. Warmth
    // acts like a longer exposure: 500 ms drops from 2 to 1 at 38 degrees.
    const struct {
        float milliseconds, temperature;
        const std::vector<float>& table;
        int32_t offset;
        uint32_t badness, offsetLevel;
    } cases[] = {{100, 30, {}, 1, 3, 2},    {20000, 30, {}, 1, 0, 0}, {501, 30, {}, 1, 1, 0}, {500, 30, {}, 2, 2, 0},
                 {500, 30, {}, 9, 2, 0},    {500, 38, {}, 1, 1, 0},   {300, 0, own, 1, 6, 5}, {301, 0, own, 1, 5, 4},
                 {20000, 30, {}, -1, 0, 0}, {500, 30, {}, -1, 2, 3}};
    for (const auto& [milliseconds, temperature, table, offset, badness, offsetLevel] : cases) {
        Calibration camera;
        camera.Put<float>("CaptureShutter", {milliseconds * 1000}).Put<float>("SensorTemperature", {temperature});
        camera.Put<int32_t>("BPBadnessOffset", {offset});
        if (!table.empty()) camera.Put<float>("BadnessTable", {4, 3}, table);
        const BadnessScore score = CalculateImgScoreBadness(camera);
        EXPECT_EQ(score.m_uiBadness, badness) << milliseconds << " " << offset;
        EXPECT_EQ(score.m_uiOffsetLevel, offsetLevel) << milliseconds << " " << offset;
    }
}

TEST(ImageScores, MeanOfFrames) {
    // FLT_MAX marks a frame that doesn't count. The mean is geometric, sqrt(2 * 8) = 4 where an
    // arithmetic one would be 5, and with no frame left it is the neutral factor 1.
    const double frames[] = {2, FLT_MAX, 8, FLT_MAX}, none[] = {FLT_MAX, FLT_MAX};
    EXPECT_DOUBLE_EQ(MeanOfFrames(frames), 4);
    EXPECT_EQ(MeanOfFrames(none), 1);
}

}  // namespace
