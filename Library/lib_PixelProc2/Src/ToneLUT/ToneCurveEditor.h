#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"

namespace FPixelProc2 {

// The user's own tone curve: by how much shadows, darks, lights and highlights are lifted, and where these parts meet,
// 0 to 255.
struct ToneCurveEdits {
    float m_afAmount[4] = {};
    float m_afSplit[3] = {};
};

// Fills the editor's table, from linear light to linear light. The curve is drawn in the encoding of the colour space.
// All channels get the same.
void GenerateToneCurveEditorLut(const FCLUTTemplate<uint16_t, FColorUInt16>& table, const ToneCurveEdits& edits,
                                FColorSpace space);

}  // namespace FPixelProc2
