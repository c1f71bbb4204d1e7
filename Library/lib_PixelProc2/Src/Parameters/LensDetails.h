#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Color/FColor.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"

namespace FPixelProc2 {

// The lens of a capture.
struct LensDetails {
    uint16_t m_usLensId = 0;
    float m_fFocalLength = 0;
    float m_fFocusDistance = 0;
    float m_fFNumber = 0;
    bool m_bFlag = false;
    uint32_t m_uiMode = 0;  // not 0: no profile; 1: the manual amounts alone correct the aberration
    FUnicodeStr m_usMaker;
    FUnicodeStr m_usModel;
    const char* m_pProfile = nullptr;  // the decoded profile text, ended by 0; borrowed
};

// Lateral chromatic aberration.
struct CACorrectionData {
    float m_fEstimate = 0;  // largest displacement in pixels
    float m_fScale = 0;
    float m_fRedScale = 0;
    float m_fBlueScale = 0;
    FColorFloat m_acfCoefficients[4];  // radial polynomial of red and blue; green stays
    bool m_bEnabled = false;
    bool m_bAutomatic = false;  // the lens profile decides
};

}  // namespace FPixelProc2
