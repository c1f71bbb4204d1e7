#pragma once

#include <cstdint>

#include "Library/lib_Strings/Src/FUnicodeStr.h"
#include "interface/EngineInterface.h"

// What kind of picture a request asks for, in the terms of the stages.
struct RequestSettings {
    uint32_t m_uiKind = 0;  // EMode
    uint16_t m_uiWindowId = 0;
    uint16_t m_uiCameraType = 0;
    FUnicodeStr m_usParamText;
    EImageSize m_eImageSize = IMAGE_SIZE_HI;  // or IMAGE_SIZE_LOW
    uint16_t m_uiRotate = 0;                  // degrees
    uint32_t m_uiColorSpace = 2;
    uint16_t m_eWB = 0;
    FUnicodeStr m_usWBName;
    uint16_t m_eColorMode = 0;
    FUnicodeStr m_usColorModeName;
    uint32_t m_uiOutFormat = 2;        // 2: 24 bits a pixel, 3: 48
    bool m_bReducedImageProc = false;  // a preview developed at reduced size
    bool m_bZoom = false;
    bool m_bLoupeReq = false;
    bool m_bQuickDisplay = false;
    bool m_bPickedPoint = false;
    bool m_bField66Is3 = false;
    bool m_bBnW = false;       // black and white
    bool m_bComposed = false;  // of several frames
    bool m_bCroppedReadout = false;
    bool m_bOtherFrame = false;  // the raw frame is the second one of the profile
    bool operator==(const RequestSettings&) const = default;

    // The request works on one grid; otherwise blue has twice the size of the colours.
    bool IsLow() const { return m_eImageSize == IMAGE_SIZE_LOW; }
    // A part of the picture: a window of the frame is developed.
    bool IsWindow() const { return m_bZoom || m_bLoupeReq; }
    // Noise is reduced on the whole frame, not on a reduced picture or a window of it.
    bool IsWhole() const { return !m_bReducedImageProc && !IsWindow(); }
};
