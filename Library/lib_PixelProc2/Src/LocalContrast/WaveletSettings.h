#pragma once

#include <array>

#include "Library/lib_PixelProc2/Src/Filters/WaveletTransform.h"
#include "Library/lib_PixelProc2/Src/Parameters/LCEData.h"

// What the settings mean for the local contrast of a picture's wavelet.
struct WaveletSettings {
    WaveletSettings(const LCEData& settings, const FSize& picture);

    FRect m_rcArea;   // the active image, as far as the picture reaches
    FSize m_szPlane;  // what is transformed, from the picture's corner on; around the area its edge is repeated

    // What becomes of a level's details, from the finest on. Of what the gain adds beyond the threshold, only a part
    // counts.
    struct DetailGain {
        float gain, threshold, beyond;
    };
    std::array<DetailGain, kWaveletLevels> m_Gains;

    std::array<float, 9> m_Sharpening;  // 3 x 3 weights for what the last level leaves of the picture
    float m_fRatioLimit = 0.35f;        // lightness stays within 1 +- this
};
