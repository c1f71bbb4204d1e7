#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/ToneLUT/ToneCurve.h"

namespace ToneCurveEditor {

// The user's own curve: how much shadows, darks, lights and highlights are lifted, and where they part, 0 to 255.
struct Settings {
    float m_afAmount[4] = {};
    float m_afSplit[3] = {};
};

}  // namespace ToneCurveEditor

namespace FPixelProc2 {

// Fills the editor's table, from linear light to linear light; the curve is drawn in the encoding of the colour space.
// All channels get the same.
void GenerateToneCurveEditorLut(const ToneLUT& table, const ToneCurveEditor::Settings& settings, FColorSpace space);

}  // namespace FPixelProc2
