#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"
#include "Library/lib_Util/Src/FRect.h"
#include "interface/EngineInterface.h"

// Settings of the local-contrast enhancement.
struct LCEData {
    FRect m_rcActiveImage;   // the part to enhance
    FRect m_rcImageArea;     // the whole picture's size
    bool m_bWindow = false;  // a window of the picture, for a loupe or at 1:1
    EImageSize m_eImageSize = IMAGE_SIZE_HI;
    FUnicodeStr m_usPictureStyle;  // "Portrait" gets less
    int32_t m_iLevel = 3;          // 0 to 6; more raises wavelet details a little further
    float m_fScaleRatio = 1;       // capture ISO / 100
    bool m_bBnW = false;           // a little less at the highest levels
    bool m_bComposed = false;      // composed of several frames: gamma-encoded
    float m_fSaturationLevel = 0;  // full scale of such a picture
    const std::atomic<bool>* m_pCancel = nullptr;

    // The filter's own.
    uint16_t m_usFilterType = 0;  // 0 to 4, from wide to narrow: what the values below are derived from
    std::vector<float> m_Kernel;  // 2r + 1 weights; when there are some, they and the values below are used as they are
    float m_fAmount = 0.1f;
    float m_fCoring = 0;          // detail below it is left alone
    float m_fRatioLimit = 0;      // gains stay within 1 +- this
    float m_fDetailLimit = 2000;  // luma moves by no more
    float m_fMixFactor = 0.6f;    // what is kept of an excess beyond it, at half size
    double m_dSharpness = 1;      // unset beyond +-999
    double m_dScaleX = 1;         // the root of their mean scales the strength
    double m_dScaleY = 1;
    // Another picture of the same size to take the luma from. At half size its lightness, raised, is the result.
    const FPixmapTemplate<FPixelClass48RGB>* m_pLumaSource = nullptr;

    bool IsCancelled() const { return m_pCancel && *m_pCancel; }
};
