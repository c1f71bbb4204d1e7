#pragma once

#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Float colour pictures at another size. Each row and column of the result is a sum of neighbouring ones, which count
// by how near their centres lie; beyond an edge the last one counts again.

// How the samples of a result are made. After some of them their places between those of the source repeat.
struct ResampleParams {
    static constexpr int kMostTaps = 16, kMostPhases = 64;

    int taps;
    int phases;  // samples until places repeat
    int start;   // source position of the first tap of sample 0
    float weights[kMostPhases][kMostTaps];
    int step[kMostPhases];  // how far the first tap moves after each of them
    float ownPlaces = 0;    // the scale if places don't repeat: then each sample has taps and weights of its own
};
inline constexpr ResampleParams kHalfSize = {4, 1, -1, {{0.125f, 0.375f, 0.375f, 0.125f}}, {2}};
inline constexpr ResampleParams kDoubleSize = {2, 2, -1, {{0.25f, 0.75f}, {0.75f, 0.25f}}, {1, 0}};

// For a result that is `scale` times as large as its source, from an eighth on; for less FExceptionPixelProc2 is
// thrown. The log tells where places don't repeat within 64 samples.
ResampleParams ComputeResampleParams(float scale);

// Makes the rows of a result one at a time, so that it need not be kept. A source without pixels is refused with
// FExceptionPixelProc2.
class RowResampler {
public:
    RowResampler(const FPixmapTemplate<FPixelClassFlt32RGB>& source, const ResampleParams& params, int cols);
    // Valid until the next call. Fastest from the top downwards.
    const FPixelClassFlt32RGB* Row(int y);

    struct SampleTaps {
        int first;  // in the source
        float weights[ResampleParams::kMostTaps];
    };

private:
    const float* Across(int sourceRow);
    template <int taps>
    void SumDown(int y);

    const FPixmapTemplate<FPixelClassFlt32RGB>& m_Source;
    const ResampleParams& m_Params;
    int m_iCols;
    std::vector<SampleTaps> m_aOwnTaps;  // of each column, if places don't repeat
    struct SourceRow {
        int y = -1;
        std::vector<float> samples;
    };
    std::vector<SourceRow> m_aAcross;  // those used last, resampled along themselves
    std::vector<FPixelClassFlt32RGB> m_aRow;
};

// Fills the whole target, whose size need not be exactly the source's times the scale.
void ResampleImage(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                   const FPixmapTemplate<FPixelClassFlt32RGB>& source, const ResampleParams& params);
