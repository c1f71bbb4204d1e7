#pragma once

#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"

class FCamdata;

// Turns the hues of a colour mode and scales their saturation, each by its place on the colour circle, as the table
// "MultiAxisTable_" + mode of the calibration data says; without one, by built-in values. Works in place on the linear
// colours that stage 2 leaves. Greys keep their colour but are cut to whole numbers.
void MultiAxisCC(const FPixmapTemplate<FPixelClassFlt32RGB>& image, const FUnicodeStr& mode, const FCamdata& data);
// What becomes of one unit of red, green and blue in each of the 20 sectors of the colour circle.
struct RotateMatrix {
    Float4 red, green, blue;
};
std::vector<RotateMatrix> MultiAxisMatrices(const FUnicodeStr& mode, const FCamdata& data);
// The same for whole numbers, always with built-in values. No stage calls it.
void MultiAxisCC(const FPixmapTemplate<FPixelClass48SRGB>& image);
