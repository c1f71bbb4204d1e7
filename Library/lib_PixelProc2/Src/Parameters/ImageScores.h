#pragma once

#include <cstdint>
#include <span>

class FCamdata;

// How much a long exposure or a warm sensor spoils a capture, and what follows from it.

int ROUND(float value);  // halves away from zero

// The entry of a table with one for each step of the noise sliders, 0 to 4.
int NoiseLevelIndex(float noiseScaling);

struct ImageScore {
    float m_fScore = 0;
    float m_fStrength = 0;             // of the extra noise reduction in stage 1; above 0 for long exposures alone
    float m_afBFNoiseScaling[3] = {};  // of its bilateral passes
    float m_fLevelValue = 0;
};

// `frames` is the frame count of a burst; 65535 stands for unknown. Reduced pictures need no extra noise reduction.
// `noiseScaling` is that of the noise parameters.
ImageScore CalculatedImgSore(const FCamdata& data, uint16_t frames, bool reducedRes, float noiseScaling);

struct BadnessScore {
    uint32_t m_uiBadness = 0;      // known defects of this class and above show
    uint32_t m_uiOffsetLevel = 0;  // the class for single pixels
    float m_fScore = 0;
};
BadnessScore CalculateImgScoreBadness(const FCamdata& data);

// The geometric mean of a burst's frame values. Those of float's largest value mark frames without one; 1 without any.
double MeanOfFrames(std::span<const double> frameValues);
