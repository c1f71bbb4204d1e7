#pragma once

#include <atomic>
#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"
#include "Library/lib_Util/Src/FRect.h"

// Settings and work state of the local-contrast enhancement. Stage 3 fills it, the set-up routines of the two routes
// rewrite it. It owns only its texts; all pointers belong to its user.
class LCEData {
public:
    explicit LCEData(bool reducedView) : m_bReducedView(reducedView) {}

    FRect m_rcWork;
    FRect m_rcActiveImage;  // the part to enhance
    FRect m_rcImageArea;    // sizes the wavelet plane
    FRect m_rcDWTArea;      // that plane: sides rounded up to 128
    FRect m_rcDWTActive;
    FRect m_rcSpare;
    double m_dSharpness = 1;
    float m_fSaturationLevel = 0;  // full scale of a composed picture's gamma-encoded values
    FUnicodeStr m_usImageSize;
    FUnicodeStr m_usPictureStyle;
    FUnicodeStr m_usImageSize2;
    float m_fAmount = 0.1f;
    float m_fScaleRatio = 1;      // capture ISO / 100; 8 or more takes the high-gain settings
    float* m_pfKernel = nullptr;  // 2r + 1 weights, or 3 x 3 of the wavelet route
    // Radius, coring threshold, gain limit, and how far luma may move before the soft limit.
    float m_afFilter[4] = {3, 0, 0, 2000};
    float m_fMixFactor = 0.6f;  // what is kept of an excess beyond a limit
    float m_fRowRatio = 1;
    float m_fColRatio = 1;
    MEM_INFO* m_pMemInfo = nullptr;
    MEM_INFO* m_pSharpLInfo = nullptr;
    FPixmapTemplate<FPixelClass16Mono>* m_pWorkPlane = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pLowestBand = nullptr;
    FPixmap* m_pImage = nullptr;
    uint32_t m_uiRows = 0;
    uint32_t m_uiCols = 0;
    int32_t m_aiPlaneOffsets[4] = {};  // source column and row offset, first column and row in the plane
    int32_t m_iLevel = 3;              // 0 to 6
    bool m_bLoupeWindow = false;       // the wavelet plane comes from the work memory
    bool m_bHalfSize = false;
    bool m_bLumaFromRGB = false;  // else the first channel is the luma; also: kernel and limits are preset
    const std::atomic<bool>* m_pCancel = nullptr;
    bool m_bMonochrome = false;
    bool m_bZoomWindow = false;  // the wavelet areas are preset
    bool m_bReducedView;
    uint16_t m_usFilterType = 0;
    float m_afBandGains[6] = {0.002f, 0.004f, 0.006f, 0.008f, 0.01f, 0.01f};
    float m_afLifting[3] = {0.5f, 0.25f, 1.4142135f};  // single-precision copies for the GPU
    double m_dPredict = 0.5;
    double m_dUpdate = 0.25;
    double m_adGainPoly[6] = {1.144235149, 0.56701199, -1.129763281, 1.120466442, -0.505730121, 0.085778859};
    double m_dNormalisation = 1.4142135381698608;  // the root of 2 in single precision
};
