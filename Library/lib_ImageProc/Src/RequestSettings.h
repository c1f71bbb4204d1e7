#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Color/FColor.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"
#include "interface/EngineInterface.h"

class FIPManagerRequest;
struct AutoAdjustValues;

// In place of a fringe's hue: that half of the correction is off.
inline constexpr uint16_t kNoDefringeHue = 0xFFFF;

// What kind of request this is, in the terms of the stages.
struct RequestSettings {
    void Take(const FIPManagerRequest& request);

    uint32_t m_uiKind = 0;  // EMode
    uint16_t m_uiWindowId = 0;
    uint16_t m_uiCameraType = 0;
    FUnicodeStr m_usParamText;
    FUnicodeStr m_usImageSize;  // "HI" or "LOW"
    uint16_t m_uiRotate = 0;    // degrees
    uint32_t m_uiColorSpace = 2;
    uint16_t m_eWB = 0;
    FUnicodeStr m_usWBName;
    uint16_t m_eColorMode = 0;
    FUnicodeStr m_usColorModeName;
    uint32_t m_uiParam6 = 0;
    uint32_t m_uiOutFormat = 2;        // 2: 24 bits a pixel, 3: 48
    bool m_bReducedImageProc = false;  // a preview developed at reduced size
    bool m_bZoom = false;
    bool m_bLoupeReq = false;
    bool m_bQuickDisplay = false;
    bool m_bPickedPoint = false;
    bool m_bField66Is3 = false;
    bool m_bBnW = false;  // monochrome
    bool m_bAllFieldsPresent = false;
    bool m_bCroppedReadout = false;
    bool m_bOtherFrame = false;  // the raw frame is the second one of the profile

    bool IsLow() const;    // the request works on one grid; otherwise blue has twice the size of the colours
    bool IsWhole() const;  // noise is reduced on the whole frame, not on a reduced picture or a window of it
};

// Every adjustment that a stage needs, from the colour or from the monochrome group.
struct StageValues {
    void Take(const tagAdjustmentParameters& record, bool monochrome);

    bool m_bHPByPass = false;
    double m_dChroma = 0;
    double m_dLuma = 0;
    double m_dLuma2 = 0;
    double m_dResidual = 0;
    bool m_bCA = false;
    bool m_bCAAuto = false;
    double m_dCAAmount = 0;
    double m_dCARed = 0;
    double m_dCABlue = 0;
    FColorFloat m_cfMix;
    double m_dSharpness = 0;
    double m_dSaturation = 0;
    bool m_bGrain = false;
    double m_dGrainSize = 0;
    double m_dGrainSoftness = 0;
    double m_dHighB = 0;
    struct Defringe {
        bool m_bOn = false;
        double m_dHue = 0;
        double m_dSecond = 0;
        double m_dThird = 0;
    };
    Defringe m_Green;    // "DFG"
    Defringe m_Magenta;  // "DFM"
    bool m_bLV = false;
    double m_dLVAmount = 0;
    double m_dLVMidPoint = 0;
    FColorFloat m_cfColorAdjust = {1, 1, 1};
    double m_dShadows = 0;
    double m_dContrast = 0;
    double m_dExposure = 0;
    double m_dHighlights = 0;
    double m_dRetinex = 0;
    bool m_bGCRemoval = false;
    // Tone-curve editor: shadows, darks, lights, highlights, setting, four points.
    double m_adToneCurve[9] = {};
};

// Writes measured slider values into a record. What they were measured without goes back to where it does nothing: the
// tone curve and, of colour pictures, the colour adjustment.
void SetMeasuredValues(tagAdjustmentParameters& record, const AutoAdjustValues& values, bool monochrome);
