#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/Parameters/ImageScores.h"
#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"
#include "Library/lib_PixelProc2/Src/Parameters/StageParams.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

class FCamdata;

// From sliders to the strengths of the stages.

// The step that an amount of 0 to 1 stands for: 0 to 4, or 0 to 6 for the residual.
inline int NoiseStep(double amount) { return static_cast<int>(4 * Limit(amount, 0.0, 1.0)); }
inline int ResidualStep(double amount) { return static_cast<int>(6 * Limit(amount, 0.0, 1.0) + 0.1); }

// The level from which a sample counts as saturated.
float SaturationThreshold(const SensorProfile& profile, uint32_t cameraType, bool composed);

// What the capture alone determines of a stage's settings. Memory, maps, areas and flags are the caller's.
Zt7Stage1ProcParams Stage1ParamsOf(const FPixelProc2::ProcessingParams& capture, const ImageScore& score);
// The last of stage 1's settings. Answers the mean of the frame values of a composed picture, and 1 for a single one.
double SetParameterStage1(Zt7Stage1ProcParams& params, const ImageScore& score, uint32_t reduction, bool composed,
                          std::span<const double> frameValues, const FColorFloat& digitalISOGain);
// `colors` is the matrix of the white balance, taken to the colour mode. Composed pictures have one brightness at any
// ISO, so their highlights are judged without gains.
Zt7Stage2ProcParams Stage2ParamsOf(const FPixelProc2::ProcessingParams& capture, const FColorMatrix& colors,
                                   bool composed);

// Strengths of stage 2B, from what the record holds already: image size, colour mode, ISO gain, reduction and flags.
void SetParameterStage2BCPU(Zt7Stage2BProcParams& params, int noiseStep);
void SetParameterStage2BGPU(Zt7Stage2BProcParams& params, int noiseStep);
void SetParameterStage2BMXDCPU(Zt7Stage2BProcParams& params, int noiseStep);  // composed pictures
void SetParameterResidualSlider(Zt7Stage2BProcParams& params, int residualStep);

// How the user wants lateral chromatic aberration corrected.
struct CASettings {
    bool m_bOn = false;
    bool m_bAutomatic = false;
    float m_fScale = 0;
    float m_fRedScale = 0;
    float m_fBlueScale = 0;
};
// Finds the lens's coefficients, limits the scales and answers the largest displacement in pixels; switches the
// correction off when it knows nothing of the lens.
using PrepareCACorrection = float (*)(const FRect& area, float& redScale, float& blueScale,
                                      const FPixelProc2::LensDetails& lens, FPixelProc2::CACorrectionData& ca);
// Without a `prepare` routine there is no correction.
FPixelProc2::CACorrectionData SetCAParameter(const FCamdata& data, const CASettings& settings,
                                             const FPixelProc2::LensDetails& lens, bool monochrome,
                                             PrepareCACorrection prepare);
