/*
 * Scores a capture by exposure time and sensor temperature, and derives from it the noise
 * reduction of long exposures and the class from which known defects show. Both calculations read
 * the same two values and go through Score, but CalculateImgScoreBadness counts short exposures as
 * 200 ms and ignores bursts. MeanOfFrames stands apart and works on frame values alone.
 */
#include "Library/lib_PixelProc2/Src/Parameters/ImageScores.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

// 10 seconds at 32 degrees score 10000 * 2^4 = 160000, which isn't above it yet.
constexpr float kLongExposure = 160000;  // scores above it

// Exposure times in milliseconds; what they do to a sensor doubles every 8 degrees.
float Score(float time, float temperature) { return static_cast<float>(time * std::exp2(temperature / 8.0)); }

struct Exposure {
    float m_fTime;
    float m_fTemperature;
};
Exposure ReadExposure(const FCamdata& data) {
    Exposure exposure = {GetFloatFromCamfile("CaptureShutter", data) / 1000,
                         GetFloatFromCamfile("SensorTemperature", data)};
    FDebugPrintf("CaptureShutter: %f, Temprature: %f\n", exposure.m_fTime, exposure.m_fTemperature);
    return exposure;
}

}  // namespace

int ROUND(float value) { return static_cast<int>(value >= 0 ? value + 0.5f : value - 0.5f); }

// Limiting first keeps the result from 0 to 4, inside the tables of five; 3.6 gives 4.
int NoiseLevelIndex(float noiseScaling) { return ROUND(Limit(noiseScaling, 0.0f, 4.0f)); }

ImageScore CalculatedImgSore(const FCamdata& data, uint16_t frames, bool reducedRes, float noiseScaling) {
    constexpr uint16_t kUnknown = 65535;
    constexpr float kFirstPass[5] = {1, 0.5f, 0.1f, 0.05f, 0.02f}, kOtherPasses[5] = {1.5f, 1, 0.5f, 0.1f, 0.06f};
    const int level = NoiseLevelIndex(noiseScaling);
    ImageScore score;
    score.m_fLevelValue = static_cast<float>(level) / 4;
    score.m_afBFNoiseScaling[0] = kFirstPass[level];
    score.m_afBFNoiseScaling[1] = score.m_afBFNoiseScaling[2] = kOtherPasses[level];

    const Exposure exposure = ReadExposure(data);
    const float burst = frames > 1 && frames != kUnknown ? GetFloatFromCamfile("BurstExposureAdjust", data, 250) : 0;
    score.m_fScore = Score(exposure.m_fTime + burst, exposure.m_fTemperature);
    if (score.m_fScore > kLongExposure && !reducedRes) {
        constexpr float kLongFirstPass[5] = {0.5f, 0.25f, 0.05f, 0.025f, 0.01f};
        constexpr double kLongSecondPass[5] = {5, 2.5, 1, 0.4, 0.166};
        // x runs from 0 at ISO 100 to 6 at ISO 6400, where the polynomial gives 0.007 and about
        // 0.0454.
        const double x = std::log2(Limit(GetFloatFromCamfile("CaptureISO", data), 100.0f, 6400.0f) / 100.0);
        const double byISO = (((0.000202 * x - 0.002618) * x + 0.009848) * x - 0.002074) * x + 0.007;
        // Starts at 0.2 just above the limit; a score of 320000 gives 0.6, and 480000 or more
        // gives 1.
        score.m_fStrength = Limit(0.2f + 0.8f * (score.m_fScore - kLongExposure) / 320000, 0.0f, 1.0f);
        score.m_afBFNoiseScaling[0] = kLongFirstPass[level];
        // The third pass keeps its ordinary value.
        score.m_afBFNoiseScaling[1] = static_cast<float>(byISO * kLongSecondPass[level]);
        FDebugPrintf("Long exposure fNoiseScaleDS1: %f\n", score.m_afBFNoiseScaling[1]);
    }
    FDebugPrintf("Stage1 img score is %f and NR strength is %f\n", score.m_fScore, score.m_fStrength);
    return score;
}

BadnessScore CalculateImgScoreBadness(const FCamdata& data) {
    // Rows of temperature, time and badness, the highest score first.
    constexpr float kBuiltIn[12] = {30, 10000, 0, 30, 3000, 1, 30, 500, 2, 30, 200, 3};
    std::span<const float> table = GetMatrixFromCamfile<float>("BadnessTable", data, {4, 3});
    if (table.empty()) table = kBuiltIn;

    const Exposure exposure = ReadExposure(data);
    BadnessScore badness;
    badness.m_fScore = Score(std::max(200.0f, exposure.m_fTime), exposure.m_fTemperature);
    FDebugPrintf("ImageScore is %f.\n", badness.m_fScore);
    // Climbs from the lowest score while the capture's is higher; row 0 takes whatever is left.
    // 1000 ms at 30 degrees passes the built-in 200 and 500, stops at 3000 and gets badness 1.
    size_t row = 9;
    while (row > 0 && Score(table[row + 1], table[row]) < badness.m_fScore) row -= 3;
    const int level = static_cast<int>(Limit(table[row + 2], 0.0f, 255.0f));
    const int offset = level == 0 ? 0 : std::clamp(GetScalarFromCamfile("BPBadnessOffset", data, 1), -255, level);
    badness.m_uiBadness = static_cast<uint32_t>(level);
    // The clamp holds the offset to `level` at most, so this can't wrap; badness 2 with offset 1
    // gives 1.
    badness.m_uiOffsetLevel = static_cast<uint32_t>(level - offset);
    return badness;
}

double MeanOfFrames(std::span<const double> frameValues) {
    double sum = 0;
    int count = 0;
    for (double value : frameValues) {
        // Adding logarithms keeps a product of many values from overflowing; 1 and 4 give 2.
        if (value < FLT_MAX) sum += std::log(value), ++count;
    }
    return count > 0 ? std::exp(sum / count) : 1;
}
