#pragma once

#include <span>
#include <vector>

#include "Library/lib_PixelProc2/Src/CorrectionProcess/GainWalk.h"

// What a table of gains says about one row of a picture. For the corrections of earlier cameras.

namespace FPixelProc2 {

// `rows` is the picture's number of rows; its last one gets the last row of the table.
inline void GetInterpolatedSpatialGainRow(const F2DTable<const FColorFloat32>& table, int row, int rows,
                                          std::vector<FColorFloat32>& gains) {
    InterpolateGainRow(table, TableRow<double>(table.GetRows(), row, rows), gains);
}
inline void GetInterpolatedSpatialGainRow(const GainTable& table, int row, int rows, std::vector<float>& gains) {
    InterpolateGainRow(table, TableRow<float>(table.GetRows(), row, rows), gains);
}
// The rows of the table lie `step` rows of the picture apart.
inline void GetInterpolatedSpatialGainHPRow(const GainTable& table, float step, int row, std::vector<float>& gains) {
    InterpolateGainRow(table, static_cast<float>(row) / step, gains);
}

// One channel of such a row times `scale`, kept within what a whole number holds.
inline std::vector<float> ChannelGains(std::span<const FColorFloat32> gains, float FColorFloat32::*channel,
                                       double scale = 1) {
    constexpr float kMost = 2147483647;
    std::vector<float> line;
    for (const FColorFloat32& gain : gains)
        line.push_back(Limit(gain.*channel * static_cast<float>(scale), -kMost, kMost));
    return line;
}

}  // namespace FPixelProc2
