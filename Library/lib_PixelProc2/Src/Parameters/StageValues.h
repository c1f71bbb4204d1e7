#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Color/FColor.h"
#include "interface/EngineInterface.h"

struct AutoAdjustValues;

// In place of a fringe's hue: that half of the correction is off.
inline constexpr uint16_t kNoDefringeHue = 0xFFFF;

// Every adjustment that a stage needs, from the colour or from the monochrome group.
struct StageValues {
    void Take(const tagAdjustmentParameters& record, bool monochrome);
    bool operator==(const StageValues&) const = default;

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
        bool operator==(const Defringe&) const = default;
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
    struct ToneCurve {              // of the editor
        double m_adAmount[4] = {};  // of shadows, darks, lights and highlights
        uint16_t m_usMode = 0;
        uint16_t m_ausEnd[4] = {};  // where each of them ends
        bool operator==(const ToneCurve&) const = default;
    };
    ToneCurve m_ToneCurve;
};

// Writes measured slider values into a record. What they were measured without goes back to where it does nothing: the
// tone curve and, of colour pictures, the colour adjustment.
void SetMeasuredValues(tagAdjustmentParameters& record, const AutoAdjustValues& values, bool monochrome);
