#pragma once

#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Float colour pictures at half and at double size. Each row and column of the result is a sum of neighbouring ones,
// which count by how near their centres lie; beyond an edge the last one counts again.

// How the even and the odd samples of the result are made.
struct ResampleParams {
    int taps;
    float weights[2][4];
    int start;    // source position of the first tap of sample 0
    int step[2];  // how far it moves after an even and an odd sample
};
inline constexpr ResampleParams kHalfSize = {
    4, {{0.125f, 0.375f, 0.375f, 0.125f}, {0.125f, 0.375f, 0.375f, 0.125f}}, -1, {2, 2}};
inline constexpr ResampleParams kDoubleSize = {2, {{0.25f, 0.75f}, {0.75f, 0.25f}}, -1, {1, 0}};

// Makes the rows of a result one at a time, so that it need not be kept.
class RowResampler {
public:
    RowResampler(const FPixmapTemplate<FPixelClassFlt32RGB>& source, const ResampleParams& params, int cols);
    // Valid until the next call. Fastest from the top downwards.
    const FPixelClassFlt32RGB* Row(int y);

private:
    const float* Across(int sourceRow);
    template <int taps>
    void SumDown(int y);

    const FPixmapTemplate<FPixelClassFlt32RGB>& m_Source;
    const ResampleParams& m_Params;
    int m_iCols;
    struct {
        int sourceRow = -1;
        std::vector<float> samples;
    } m_aAcross[4];  // the source rows used last, resampled along themselves
    std::vector<FPixelClassFlt32RGB> m_aRow;
};

// Fills the whole target, whose size need not be exactly half or double.
void ResampleImage(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                   const FPixmapTemplate<FPixelClassFlt32RGB>& source, const ResampleParams& params);
