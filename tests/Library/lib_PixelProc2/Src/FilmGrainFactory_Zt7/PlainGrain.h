/*
 * Builds film grain in the simplest way, as the yardstick for the grain tests. RawGrain derives
 * each sample from its absolute place and the seed alone, so neighbouring windows fit together;
 * PlainGaussian then smooths a plane in place.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "Library/lib_PixelProc2/Src/Work/XorShift.h"
#include "tests/kit/Pictures.h"

using GrainPlane = Picture<FPixelClass16SMono>;

// The coarsest grain.
inline GrainPlane RawGrain(int cols, int rows, uint32_t left, uint32_t top, uint32_t seed) {
    constexpr uint32_t kSeeds[] = {521288629, 358562430, 599568567, 569038551, 21370582,
                                   431498043, 96426657,  335283838, 240979229, 405373459};
    GrainPlane grain(cols, rows);
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < cols; ++column) {
            const uint32_t x = left + static_cast<uint32_t>(column), y = top + static_cast<uint32_t>(row);
            // The place may wrap, so y + 1 can be 0; the maximum keeps the division valid.
            const uint32_t a = kSeeds[(x + seed) % 10] / std::max(y + 1, 1u) + x + 123456789;
            const uint32_t b = x * y + kSeeds[(seed + y) % 10] / std::max(x + 1, 1u) + 362436069;
            const uint32_t share = FPixelProc2::XorShiftFixed(a, b) % 10000;
            // Times 1000 these do not fit 16 bits and wrap: -122000 becomes 9072, 39000 becomes
            // -26536.
            const int value = share < 1250 ? -122 : share < 4723 ? -40 : share < 8310 ? 39 : 121;
            *grain.PixelAt(column, row) = static_cast<int16_t>(value * 1000);
        }
    return grain;
}

// Samples blended with their neighbours.
template <class Plane>
void PlainGaussian(const Plane& grain, float spread) {
    const int cols = grain.GetCols(), rows = grain.GetRows();
    // The three weights add up to 1: a spread of 0.45 gives about 0.072, 0.855 and 0.072.
    const double side = std::exp(-1 / (2 * spread * spread)), sum = 1 + 2 * side;
    const auto a = static_cast<float>(side / sum), b = static_cast<float>(1 / sum);
    Picture<FPixelClassFlt32Mono> rowwise(cols, rows);
    for (int y = 0; y < rows; ++y)
        for (int x = 1; x < cols - 1; ++x)
            *rowwise.PixelAt(x, y) =
                a * *grain.PixelAt(x - 1, y) + b * *grain.PixelAt(x, y) + a * *grain.PixelAt(x + 1, y);
    // Reading from the separate plane keeps samples already written out of the sums. The outermost
    // rows and columns stay unsmoothed.
    for (int y = 1; y < rows - 1; ++y)
        for (int x = 1; x < cols - 1; ++x) {
            auto& sample = grain.PixelAt(x, y)->v;
            sample = static_cast<std::remove_reference_t<decltype(sample)>>(
                a * *rowwise.PixelAt(x, y - 1) + b * *rowwise.PixelAt(x, y) + a * *rowwise.PixelAt(x, y + 1));
        }
}
