#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"
#include "Library/lib_PixelProc2/Src/Parameters/LensDetails.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

// What stage 2 (highlights, colours, chromatic aberration) makes of a job, and what it is lent for it.
struct Zt7Stage2ProcParams {
    FColorMatrix m_mtxColor;  // of the white balance and the colour mode, without the ISO gain
    FPixelProc2::CACorrectionData m_CACorrection;
    FRect m_rcInGhostMap;  // where the picture lies in the map; empty: all over it

    MEM_INFO m_Scratch;
    const FPixmapTemplate<FPixelClass8Mono>* m_pGhostMap = nullptr;
    const FPixmapTemplate<FPixelClassFlt32Mono>* m_pDivisorMap = nullptr;  // of a composition, for its colour blending
};

// Memory and maps are for the caller to add.
Zt7Stage2ProcParams Stage2ParamsOf(const DevelopJob& job);

// How lateral chromatic aberration is corrected: as the user wants it, as far as the lens allows. Switched off when
// nothing is known of the lens.
FPixelProc2::CACorrectionData SetCAParameter(const DevelopJob& job, const FPixelProc2::LensDetails& lens);

// The gains that stage 2 counts with, against ISO 100. Composed pictures have one brightness at any ISO.
inline float SensorGainOf(const DevelopJob& job) {
    return job.m_Settings.m_bComposed ? 1 : job.m_Capture.m_NoiseParams.m_fPGAGain;
}
inline float ISOGainOf(const DevelopJob& job) { return job.m_Settings.m_bComposed ? 1 : job.m_Capture.m_fISOGain; }
// Whether the raw colours were multiplied by more than the sensor's own gain.
inline bool HasDigitalGain(const DevelopJob& job) {
    const FColorFloat& gain = job.m_Capture.m_cfDigitalISOGain;
    return !job.m_Settings.m_bComposed && (gain.r > 1 || gain.g > 1 || gain.b > 1);
}
