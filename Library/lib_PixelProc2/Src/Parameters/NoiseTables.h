#pragma once

#include <array>
#include <cstddef>

// The noise settings that stand in where the calibration data has none.
//
// Reconstructed: of the three main tables only the rows of ISO 100, 1600 and 12800 of the standard one are known, and
// how the other two depart from it. The rows between are filled linearly in log2(ISO).
namespace NoiseTables {

inline constexpr size_t kColumns = 13;  // the first one is the ISO
inline constexpr size_t kRows = 7;
using Table = std::array<float, kRows * kColumns>;

inline constexpr Table kStandard = {
    100,   1, 1,          10, 0.025f,   0.7f, 0.5f,   4, 1, 1, 0,       1.5f, 1,  //
    400,   1, 0.6875f,    10, 0.1375f,  0.7f, 0.75f,  4, 1, 1, 0.125f,  1.5f, 1,  //
    800,   1, 0.53125f,   10, 0.19375f, 0.7f, 0.875f, 4, 1, 1, 0.1875f, 1.5f, 1,  //
    1600,  1, 0.375f,     10, 0.25f,    0.7f, 1,      4, 1, 1, 0.25f,   1.5f, 1,  //
    3200,  1, 1 / 3.f,    10, 0.2f,     0.7f, 1,      4, 1, 1, 0.5f,    1.5f, 1,  //
    6400,  1, 0.875f / 3, 10, 0.15f,    0.7f, 1,      4, 1, 1, 0.75f,   1.5f, 1,  //
    12800, 1, 0.25f,      10, 0.1f,     0.7f, 1,      4, 1, 1, 1,       1.5f, 1,
};

constexpr Table WithColumn(size_t column, const std::array<float, kRows>& values) {
    Table table = kStandard;
    for (size_t row = 0; row < kRows; ++row) table[row * kColumns + column] = values[row];
    return table;
}
inline constexpr Table kMedium = WithColumn(1, {0.7f, 4.1f / 7, 3.7f / 7, 3.3f / 7, 2.9f / 7, 2.5f / 7, 0.3f});
inline constexpr Table kLow = WithColumn(2, {1, 1, 1, 1, 1, 0.875f / 3, 0.25f});

// The same for all sizes, and known as a whole.
inline constexpr Table kAdditional = {
    100,   0.025f, 0.025f, 0,     0.12f, 0.0025f, 3, 0, 0, 0, 0, 0, 0,  //
    400,   0.05f,  0.05f,  0,     0.12f, 0.0025f, 3, 0, 0, 0, 0, 0, 0,  //
    800,   0.075f, 0.075f, 0.25f, 0.12f, 0.0025f, 3, 0, 0, 0, 0, 0, 0,  //
    1600,  0.1f,   0.1f,   0.5f,  0.12f, 0.0025f, 3, 0, 0, 0, 0, 0, 0,  //
    3200,  0,      0,      0.75f, 0.12f, 0.0025f, 3, 0, 0, 0, 0, 0, 0,  //
    6400,  0,      0,      1,     0.12f, 0.0025f, 3, 0, 0, 0, 0, 0, 0,  //
    12800, 0,      0,      1,     0.12f, 0.0025f, 3, 0, 0, 0, 0, 0, 0,
};

// Factors for each step of the noise sliders.
inline constexpr float kSliderSteps[5][kColumns] = {
    {0.25f, 1, 1, 1, 10, 1.2f, 0.8f, 1, 0.5f, 0.25f, 1, 1, 1},
    {0.5f, 1, 1, 1, 5, 1.1f, 0.9f, 1, 0.75f, 0.5f, 1, 1, 1},
    {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1},
    {2, 1, 1, 1, 0.2f, 0.9f, 1.1f, 1, 1.25f, 1, 0.25f, 1, 1},
    {4, 1, 1, 1, 0.1f, 0.8f, 1.2f, 1, 1.5f, 1, 0.125f, 1, 1},
};

// Chroma noise scaling of monochrome output: a row for each ISO, a column for each luma step.
inline constexpr size_t kMonochromeRows = 9;
inline constexpr float kMonochromeISOs[kMonochromeRows] = {0, 100, 200, 400, 800, 1600, 3200, 6400, 12800};
using MonochromeTable = float[kMonochromeRows][5];
inline constexpr MonochromeTable kMonochrome2000 = {
    {0, 1, 0.65f, 0.25f, 0.2f}, {0, 1, 0.65f, 0.25f, 0.2f}, {0, 1, 0.65f, 0.25f, 0.2f},
    {0, 1, 0.65f, 0.25f, 0.2f}, {0, 1, 0.65f, 0.25f, 0.2f}, {0, 1, 0.65f, 0.25f, 0.2f},
    {0, 1, 0.65f, 0.25f, 0.2f}, {0, 1, 0.65f, 0.25f, 0.2f}, {0, 1.5f, 1, 0.35f, 0.3f}};
inline constexpr MonochromeTable kMonochrome2010 = {
    {0, 0.5f, 0.3f, 0.1f, 0.05f},  {0, 0.5f, 0.3f, 0.1f, 0.05f}, {0, 0.5f, 0.3f, 0.1f, 0.05f},
    {0, 0.5f, 0.3f, 0.1f, 0.05f},  {0, 0.5f, 0.3f, 0.1f, 0.05f}, {0, 1, 0.45f, 0.3f, 0.2f},
    {0, 1.5f, 0.65f, 0.35f, 0.2f}, {0, 2, 1, 0.4f, 0.2f},        {0, 2.5f, 1.5f, 0.7f, 0.4f}};

}  // namespace NoiseTables
