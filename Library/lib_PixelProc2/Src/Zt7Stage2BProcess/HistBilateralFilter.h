#pragma once

#include <vector>

#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BlueFilter.h"

// Sorts brightness into bins, and a window into a histogram of them, which slides along: for large windows.
class HistBilateralFilter : public BlueFilter {
public:
    HistBilateralFilter(const FPixelProc2::NoiseModelOf<double>& noise, float noiseScaling, int windowSize);

    FRect GetArea(int cols, int rows) const override { return {m_iHalf, m_iHalf, cols - m_iHalf, rows - m_iHalf}; }
    void Filter(const BlueTile& tile, const FRect& area, Work& work, float* target) const override;

private:
    template <int knownHalf>
    void FilterWindows(const BlueTile& tile, const FRect& area, Work& work, float* target) const;

    // How much the bins around one count for a pixel in it.
    struct Run {
        int first;
        int count;       // a multiple of 4: the last ones weigh 0
        size_t weights;  // index of the first
    };
    std::vector<Run> m_aRuns;
    std::vector<double> m_afWeights;
};
