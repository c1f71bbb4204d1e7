#pragma once

#include <cstdint>

#include "Library/lib_Strings/Src/FUnicodeStr.h"
#include "interface/EngineInterface.h"

// The settings of one sharpening pass.
struct SharpData {
    uint32_t m_uiISOReduction = 1;  // 2 or more takes the flat factor curve
    double m_dSharpness = 1;        // the user's; unset beyond +-999
    double m_dScaleX = 1;           // the root of their mean scales the strength
    double m_dScaleY = 1;
    float m_fISOGain = 1;      // capture ISO / 100
    float m_fColorAmount = 0;  // of the second step, which takes the channels one by one; 0 leaves it out
    EImageSize m_eImageSize = IMAGE_SIZE_HI;
    FUnicodeStr m_usPictureStyle;
    bool m_bBnW = false;       // other factor tables
    bool m_bComposed = false;  // such pictures get half the strength
    uint32_t m_uiLevel = 3;    // 0 to 6
    float m_fNoiseLimit = 0;   // how much detail may add, and what part of the luma: both come with the curve
    float m_fDetailCap = 0;
};
