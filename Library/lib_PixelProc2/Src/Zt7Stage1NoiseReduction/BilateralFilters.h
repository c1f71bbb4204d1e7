#pragma once

#include <atomic>

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Filters/PixAdaptLUT.h"
#include "Library/lib_PixelProc2/Src/MXDCompose/FrameNoise.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/SensorNoise.h"

// Bilateral filters for colours: a pixel becomes the mean of those around it that differ from it by no more than noise,
// wherever in the window they lie. The weight of another pixel is
//
//     exp(-m_fNoiseScaling x sum of (difference^2 / variance at the centre)), or 0 if that is below m_fWeightThreshold.
//
// The pictures have one size; the target is another one than those that are read.

struct BFData {
    int m_iWindow = 11;            // pixels on a side, odd, from 11
    bool m_bShrinkWindow = false;  // down to 13 pixels on a side where it is bright
    float m_fNoiseScaling = 1;     // the larger, the less is smoothed
    float m_fWeightThreshold = 0;
    const std::atomic<bool>* m_pCancel = nullptr;  // once set, the remaining rows stay as they are
    // Factors for m_fNoiseScaling by the mean of the channels. Where it is 0 the whole window is averaged.
    const PixAdaptLUT* m_pNoiseAdaptLUT = nullptr;

    // These are for BilateralFilterRGBZt7.
    bool m_bSkipColumns = false;  // leaves out every second column of a window
    // What the pixels were multiplied by since the noise model held. Then the factors above don't count.
    const FPixmapTemplate<FPixelClassFlt32Mono>* m_pGainMap = nullptr;
};

// What mixing the channels before makes of their variances.
inline constexpr FColorMatrix kMixedNoise = {0.1440004023245225,  0.3828545816329895,  0.014439858093753227,
                                             0.10394208867656735, 0.35594662117735154, 0.01666031421879885,
                                             0.09933340423738898, 0.3828538306536156,  0.10021776990222239};

// Takes white-balanced colours whose chroma was smoothed before, and `marks` from the same filter: where they are 1,
// the noise of the channels has been mixed. The gains of the white balance are taken out of the result.
void BilateralFilterRGBZt7UVPrefilter(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                                      const FPixmapTemplate<FPixelClassFlt32RGB>& guide,
                                      const FPixmapTemplate<FPixelClass8Mono>& marks, const SensorNoise& noise,
                                      const FColorFloat32& gains, const BFData& settings);

// Takes colours as they are, of a single exposure or of a composition, whose frames tell its noise without factors or
// gains. At the bottom the window ends with the picture; at the other edges it repeats them.
void BilateralFilterRGBZt7(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                           const FPixmapTemplate<FPixelClassFlt32RGB>& source, const SensorNoise& noise,
                           const BFData& settings);
void BilateralFilterRGBZt7(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                           const FPixmapTemplate<FPixelClassFlt32RGB>& source,
                           const FPixelProc2::ColorNoiseModelOf<double>& noise, const PresentFrames& frames,
                           const BFData& settings);

// The factors for a composition that is filtered as if it were one exposure: nothing stands out of bright places.
PixAdaptLUT MakeComposedNoiseAdaptLUT();

// For previews by other callers; no stage needs it. `gains` (may be null) are what the pixels of the picture were
// multiplied by since the noise model held; `frames` (may be null) are those of a composition. With either the factors
// of the settings don't count. Where windows shrink, they do so above a pixel and to its sides.
void BilateralFilterRGBZt7Preview(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                                  const FPixmapTemplate<FPixelClassFlt32RGB>& source, const SensorNoise& noise,
                                  const FPixmapTemplate<FPixelClassFlt32Mono>* gains, const PresentFrames* frames,
                                  const BFData& settings);
