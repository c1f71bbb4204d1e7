#pragma once

#include <array>
#include <iterator>

#include "Library/lib_PixelProc2/Src/Filters/PixAdaptLUT.h"
#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BlueFilter.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Stage2BSettings.h"

// How much of the filtered blue plane is taken at each of kLevelSteps; the rest stays as it was. Compositions and
// binned pictures have one amount for all brightnesses.
using BlendAmounts = std::array<double, std::size(kLevelSteps)>;
BlendAmounts GetBlendAmounts(const DevelopJob& job, const Zt7Stage2BProcParams& params);
// Those of any other picture, by its colour mode and noise step.
BlendAmounts Initialize_ptsBlendNRLUT(const DevelopJob& job, float strength);

class BlendNR {
public:
    BlendNR(const DevelopJob& job, const Zt7Stage2BProcParams& params);
    Float8 Blend(Float8 own, Float8 filtered) const;

private:
    float m_fLevelScale;
    PixAdaptLUT m_Amounts;
};

// Cleans the blue plane piece by piece: single outliers, then the filter, then the blend. With a noise model outliers
// are taken off.
class BlueDenoising {
public:
    BlueDenoising(const BlueFilter& filter, const BlendNR& blending, const FPixelProc2::NoiseModelOf<double>* outliers)
        : m_Filter(filter), m_Blending(blending), m_pOutliers(outliers) {}

    // Calls `take(x, y, count, own, clean)` for every part of a row, on many threads: its pixels before and after the
    // filter, which can be read and written up to 8 behind the last.
    template <class Take>
    void Run(const FPixmapTemplate<FPixelClassFlt32Mono>& plane, const std::atomic<bool>* cancel,
             const Take& take) const {
        const auto strips = static_cast<uint32_t>((plane.GetRows() + BlueTile::kRows - 1) / BlueTile::kRows);
        ForRowBands(strips, NumSysCores(), [&](int first, int last) {
            BlueTile tile(m_Filter.GetReach());
            BlueFilter::Work work;
            std::vector<float> clean(BlueTile::kCols * BlueTile::kRows);
            for (int strip = first; strip <= last && !(cancel && *cancel); ++strip)
                for (int x = 0; x < plane.GetCols(); x += BlueTile::kCols) {
                    const int y = strip * BlueTile::kRows;
                    const int cols = std::min(BlueTile::kCols, plane.GetCols() - x);
                    const int rows = std::min(BlueTile::kRows, plane.GetRows() - y);
                    tile.Load(plane, x, y, m_pOutliers);
                    CleanTile(tile, m_Filter.GetArea(plane.GetCols(), plane.GetRows()), FRect(x, y, x + cols, y + rows),
                              work, clean.data());
                    for (int row = 0; row < rows; ++row)
                        take(x, y + row, cols, tile.Row(row), &clean[row * BlueTile::kCols]);
                }
        });
    }

private:
    void CleanTile(const BlueTile& tile, const FRect& filtered, const FRect& place, BlueFilter::Work& work,
                   float* clean) const;

    const BlueFilter& m_Filter;
    const BlendNR& m_Blending;
    const FPixelProc2::NoiseModelOf<double>* m_pOutliers;
};
