#pragma once

#include <span>
#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Corrects raw pictures of earlier cameras in one pass along each row. No stage needs it.

namespace FPixelProc2 {

// Mixes the channels: to each it adds a sum of products of all three, in which 16384 counts as 1.
struct FPostPolyMatrix {
    float coef[3][9] = {};  // for each channel, of RR, GG, BB, RG, RB, GB, RRR, GGG and BBB

    FColorFloat Transform(const FColorFloat& color) const;
};

// An offset that drifts along each row, and from the first row to the last.
struct FDriftCorrection {
    struct LineDef {
        FColorFloat slope;  // from the left edge to the right one
        FColorFloat base;   // in the middle
    };
    LineDef top, bottom;
};
FDriftCorrection::LineDef GetInterpolatedDriftLine(const FDriftCorrection& drift, int row, int rows);

struct CorrectionProcess {
    FColorFloat diffGain = {};        // of what a pixel differs from its left neighbour
    FColorFloat diffSquareGain = {};  // and of the square of that
    int period = 0;                   // columns between those that get the next two in addition; none below 2
    FColorFloat periodicGain = {};    // of the left neighbour
    FColorFloat periodicOffset = {};
    FColorFloat offset = {};  // taken away, like the drift
    FPostPolyMatrix polynomial = {};
    FColorFloat outGain = FColorFloat(1);
};

// In place. The gains are spread evenly over the row; results end at 32000.
void CorrectionProcessRowWithPostPoly(std::span<FPixelClass48SRGB> row, const CorrectionProcess& correction,
                                      const FDriftCorrection::LineDef& drift, std::span<const FColorFloat32> gainRow);
void CorrectionProcessImage(FPixmapTemplate<FPixelClass48SRGB>& image, const CorrectionProcess& correction,
                            const FDriftCorrection& drift, const F2DTable<const FColorFloat32>& gains);

}  // namespace FPixelProc2
