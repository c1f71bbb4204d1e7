#pragma once

#include <vector>

#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"
#include "Library/lib_PixelProc2/Src/Parameters/LCEData.h"
#include "Library/lib_PixelProc2/Src/Parameters/SharpData.h"

// Local contrast, sharpening, grain, and the cut to the output.
struct Zt7Stage3ProcParams {
    unsigned char* m_pWork = nullptr;
    uint64_t m_uiWorkFree = 0;
    FRect crop;            // relative to the active image
    FRect rActiveImage;    // the active image in the working image
    FRect m_rcImageArea;   // what the sensor keeps
    FRect m_rcZoomRect;    // what the sensor sees (the anchor of a zoom request)
    FRect m_rcWindowArea;  // the region of a zoom or loupe request
    EImageSize m_eImageSize = IMAGE_SIZE_HI;
    double m_dSharpness = 0;
    double m_dScaleX = 1;  // working columns and rows by those of the image area
    double m_dScaleY = 1;
    float m_fISOGain = 1;  // capture ISO / 100
    bool m_bBnW = false;
    double m_dDefaultSharpness = 2;
    FUnicodeStr m_usColorMode;
    bool m_bComposed = false;
    bool m_bGrain = false;
    double m_dGrainSize = 0;
    double m_dGrainSoftness = 0;
    FSize m_szOutSize;
    bool m_bReducedRes = false;
    bool m_bZoom = false;
    bool m_bLoupe = false;
    uint32_t m_uiMonoVariant = 1002;  // monochrome pictures may have another; no step asks for it
    uint32_t m_uiISOReduction = 1;
    int32_t m_iResidualLevel = 0;  // 0 to 6; below, local contrast is lowered
    FSize m_szExpectedImageSize;
    int32_t m_iRotation = 0;  // degrees, a multiple of 90
    FColorFloat m_cfColorMixing;
    FRect m_rcArea;  // the loupe's margins
    const std::atomic<bool>* m_pCancel = nullptr;
    float m_fSatThreshold = 0;
};

// What the steps of stage 3 are to do, on the processor and on a GPU.

// Whether only a part of the picture is at hand, for a loupe or at 1:1.
inline bool IsWindow(const Zt7Stage3ProcParams& params) { return params.m_bZoom || params.m_bLoupe; }

// Where the active image lies in the working image.
FRect ActiveImageOf(const Zt7Stage3ProcParams& params);

// The passes of local contrast, in their order: by the filter where they have a kernel, else by the wavelet.
std::vector<LCEData> LocalContrastOf(const Zt7Stage3ProcParams& params, const FRect& active);

SharpData SharpeningOf(Zt7Stage3ProcParams params);

// Tells the log when the request is cancelled.
bool IsCancelled(const Zt7Stage3ProcParams& params);
