#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"
#include "Library/lib_Util/Src/FRect.h"

class PixAdaptLUT;

// The settings of one sharpening pass. Pointers are borrowed.
struct SharpData {
    uint32_t m_uiReduction = 1;  // 2 or more takes the flat factor curve
    FRect m_rcArea;
    double m_dSharpness = 1;  // unset beyond +-999
    double m_dDefaultSharpness = 1;
    double m_dScaleX = 1;  // the root of their mean scales the amounts
    double m_dScaleY = 1;
    float m_fAmount = 1;
    float m_fISOGain = 1;
    float m_fLimitFactor = 1;
    float m_fNoiseLimit = 0;
    float m_fDetailCap = 0;
    FUnicodeStr m_usImageSize;
    FUnicodeStr m_usPictureStyle;
    PixAdaptLUT* m_pFactorLUT = nullptr;
    FPixmapTemplate<FPixelClass16SMono>* m_pLumaResidual = nullptr;
    FPixmapTemplate<FPixelClass48SRGB>* m_pColorResidual = nullptr;
    bool m_bSingleThread = false;
    bool m_bUseColorResidual = false;
    bool m_bMonochrome = false;  // other factor tables, no colour pass
    bool m_bHalfStrength = false;
    uint32_t m_uiLevel = 3;  // 0 to 6
};
