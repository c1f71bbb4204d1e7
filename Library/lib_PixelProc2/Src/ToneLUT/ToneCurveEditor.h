#pragma once

#include <span>
#include <vector>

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

// What the editor draws with.
namespace ToneCurveEditor {

struct Point {
    float x;  // 0 to 65535
    float y;  // 0 to 1
};

// Evenly spaced values, the last one exactly `to`. None where the range is empty.
std::vector<float> linspace(float from, float to, int count);

// The smooth curve's values from the point `first` to before `last`; 4096 make all of it.
std::vector<float> bezierForMultiThread(std::span<const float> control, int first, int last);

// Makes encoded values linear, in parts of the last one, which stays. No table needs it.
void applyUngammaToLUT(std::span<float> values, FColorSpace space);

}  // namespace ToneCurveEditor
