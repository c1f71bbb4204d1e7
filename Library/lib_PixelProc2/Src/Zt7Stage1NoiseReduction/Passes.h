#pragma once

#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/BilateralFilters.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Stage1Settings.h"

// The passes that take colour noise out of a picture: pass 0 at full size for fine noise, pass 1 at half size for
// coarse noise. A reduced picture gets the first alone.

struct Pass {
    BFData filter;
    FPixelProc2::ColorNoiseModelOf<double> noise;
    double darkest;  // the factor of the variance of black

    // What there is of it once the picture was multiplied by `gains`.
    SensorNoise BalancedNoise(const FColorFloat& gains) const;
};
Pass SetUpPass(const DevelopJob& job, const Zt7Stage1ProcParams& params, int pass);

// Even numbers of columns and rows.
FSize HalfSizeOf(const FPixmapTemplate<FPixelClassFlt32RGB>& picture);

// Flat places of such pictures are smoothed as well: the settings for LocalMean.h.
inline bool IsHighISO(const DevelopJob& job) { return job.m_Capture.m_fISOGain >= 4; }
inline constexpr int kFlatWindow = 11;
inline constexpr float kFlatNoise = 3, kFlatReach = 0.9f;
