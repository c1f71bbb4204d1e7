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
// One sector alone: adds what its matrix makes of the source's pixels there to the target. Greys go over as well, cut
// to whole numbers; where other colours are, the target stays. No stage calls it.
void ApplyMatrx(const FPixmapTemplate<FPixelClassFlt32RGB>& source, const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                const RotateMatrix& matrix, int sector);
// MultiAxisCC for whole numbers, always with built-in values. No stage calls it.
void MultiAxisCC(const FPixmapTemplate<FPixelClass48SRGB>& image);
