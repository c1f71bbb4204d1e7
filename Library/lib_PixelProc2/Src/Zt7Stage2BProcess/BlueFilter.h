#pragma once

#include <vector>

#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BlueTile.h"

// Replaces every pixel of the blue plane by a mean of its square window, in which a pixel counts the less the more it
// differs from the one in the middle, measured by the noise there.
class BlueFilter {
public:
    explicit BlueFilter(int windowSize) : m_iHalf(windowSize / 2) {}
    virtual ~BlueFilter() = default;
    int GetReach() const { return m_iHalf; }  // of its window, to each side
    // The pixels of a plane of this size that it changes.
    virtual FRect GetArea(int cols, int rows) const = 0;
    // Memory that a thread keeps from tile to tile.
    struct Work {
        std::vector<Double4> sums;
        std::vector<double> values;
        std::vector<int32_t> bins;
    };
    // Writes an area of a tile to `target`, whose rows are BlueTile::kCols long. Other pixels there may change, too.
    virtual void Filter(const BlueTile& tile, const FRect& area, Work& work, float* target) const = 0;

protected:
    const int m_iHalf;
};
