#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/ProcessingParams.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"
#include "interface/EngineInterface.h"

class FCamdata;

// How much noise reduction the user wants, 0 to 1 each.
struct NoiseAmounts {
    double m_dLuma = 0;
    double m_dChroma = 0;
    double m_dDetail = 0;
};

struct NoiseSource {
    float m_fEstimatedISO = 100;  // whose noise the picture will have
    float m_fCaptureISO = 100;
    float m_fISOGain = 1;
    NoiseAmounts m_Amounts;
    EImageSize m_eImageSize = IMAGE_SIZE_HI;
    int m_iCamfileVersion = 0;  // version code of the calibration data; from 3 on it may bring its own ISO tables
    bool m_bBnW = false;
    uint64_t m_ullProcessVersion = 0;
    bool m_bNoiseArea = false;  // the calibration data tells where to measure noise
};

// Fills everything but the sensor gain and the two white balances, which belong to the caller.
void SetUpNoiseParamsZt6(FPixelProc2::NoiseParams& params, const NoiseSource& source, const FCamdata& data);
