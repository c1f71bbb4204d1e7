/*
 * Proposes sliders and colour gains from a sparse sample of the picture. A first pass finds the
 * maximum of each channel, which the second one needs to scale its colour cells while it also
 * counts brightnesses. The brightness histogram then gives exposure, contrast, shadow and
 * highlight, and the colour histogram gives gains and saturation. The inverse table takes levels
 * to the scale where exposure is a factor, the forward table takes them back.
 */
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/Earlier/CalculateAutoAdjustSettings.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/ColorAdjustmentFunctions/Earlier/CCFilter.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace FPixelProc2 {

namespace {

using Table = FLUTTemplate<short, FColorInt16>;
constexpr int kBrightest = 0xEFFF;

// What these shares of the pixels don't exceed should come to these levels.
constexpr int kCriteria = 7;
constexpr double fvaCRITERIA[kCriteria] = {0.005, 0.02, 0.1, 0.5, 0.9, 0.98, 0.995};
// On a scale to 255; the tables work with 16 times as much.
constexpr double fvaTARGETS[kCriteria] = {60, 75, 95, 150, 205, 235, 255};
// How much each of them counts.
constexpr double fvaCOMPWEIGHTS[kCriteria] = {0, 16, 16, 8, 4, 2, 1};
// These add up to 0, so a picture that misses its targets by the same amount everywhere asks for
// no contrast.
constexpr double fvaCONTRASTWEIGHTS[kCriteria] = {0, -1, -1, 0, 1, 1, 0};
constexpr double fvaSHADOWWEIGHTS[kCriteria] = {6, -1, -1, 0, 1, 1, 0};
constexpr double fvaHIGHLIGHTWEIGHTS[kCriteria] = {0, 1, 1, 0, -1, -1, 6};

constexpr double cfCentroidColorWeights[3] = {0.96, 1.0, 1.04};
constexpr int kCells = 32;  // of the colour histogram, along each channel

// Halves go up: 0.25 becomes 0.3 and -0.25 becomes -0.2.
double RoundTenths(double value, double limit) {
    return value < -limit ? -limit : std::floor(10 * std::min(value, limit) + 0.5) / 10;
}

// Looks at every fourth row and column and calls `use` with the mean of four pixels side by side. `margin` is the share
// that is left out on each side.
template <class Use>
void ForMeans(const FPixmapTemplate<FPixelClass48SRGB>& image, double margin, Use use) {
    // Fixed borders stay out besides the margin. With 1035 rows there are 250 steps, and a margin
    // of 0.1 visits rows 119 to 915. Below 40 rows or 32 columns `use` is never called.
    const int rows = (image.GetRows() - 35) / 4, cols = (image.GetCols() - 27) / 4;
    const int top = static_cast<int>(margin * rows), left = static_cast<int>(margin * cols);
    for (int y = 19 + 4 * top; y < std::min(19 + 4 * (rows - top), image.GetRows() - 20); y += 4) {
        for (int x = 13 + 4 * left; x < std::min(13 + 4 * (cols - left), image.GetCols() - 18); x += 4) {
            const FPixelClass48SRGB* p = image.PixelAt(x, y);
            use(FColorInt((p[0].r + p[1].r + p[2].r + p[3].r) / 4, (p[0].g + p[1].g + p[2].g + p[3].g) / 4,
                          (p[0].b + p[1].b + p[2].b + p[3].b) / 4));
        }
    }
}

void AutoAdjustSliders(const std::vector<int>& histogram, const Table& forward, const Table& inverse,
                       double givenExposure, AutoAdjustValues& values) {
    double total = 0;
    for (int count : histogram) total += count;
    double wanted = 0, found = 0, pixel[kCriteria];
    size_t bin = 0;
    // The criteria ascend, so each one goes on from the bin of the last. Of 1000 samples, the
    // first criterion stops at the bin that holds the fifth.
    double sum = histogram[0];
    for (int k = 0; k < kCriteria; ++k) {
        while (sum / total < fvaCRITERIA[k]) sum += histogram[++bin];
        pixel[k] = inverse[static_cast<uint32_t>(16 * bin)];
        wanted += fvaCOMPWEIGHTS[k] * inverse[static_cast<uint32_t>(16 * fvaTARGETS[k])];
        found += fvaCOMPWEIGHTS[k] * pixel[k];
    }
    // The power of 0.7 corrects only part of the difference: a ratio of 2 gives a factor of 1.62,
    // an exposure of 0.7. Ratios that are negative, too large or not a number take the limit, a
    // factor of 4.
    const double most = std::exp2(2 / 0.7), ratio = wanted / found;
    const double factor = std::pow(ratio >= 0 && ratio <= most ? ratio : most, 0.7);

    double contrast = 0, shadow = 0, highlight = 0;
    for (int k = 0; k < kCriteria; ++k) {
        // Predicts the level after the exposure, so the other sliders only make up for what it
        // leaves. The index is capped because the factor can push it beyond the range in use.
        const int level = forward[static_cast<uint32_t>(std::min<long>(std::lround(factor * pixel[k]), kBrightest))];
        const double missing = fvaTARGETS[k] - level / 16.0;
        contrast += fvaCONTRASTWEIGHTS[k] * missing;
        shadow += fvaSHADOWWEIGHTS[k] * missing;
        highlight += fvaHIGHLIGHTWEIGHTS[k] * missing;
    }
    // Scaled before the share is chosen, since the steps below compare the scaled value.
    highlight *= 0.003;
    const double given = RoundTenths(givenExposure, 1.5);
    // The more the highlights must come down, the more of the given exposure is added back: -1.2
    // with an exposure of 1 ends at -0.5.
    const double share = highlight < -1.9 ? 0.9 : highlight < -1.5 ? 0.8 : highlight < -1.0 ? 0.7 : 0.6;
    values.m_dExposure = RoundTenths(std::log2(factor), 1.5);
    values.m_dContrast = RoundTenths(0.5 * given + 0.005 * contrast, 1.5);
    values.m_dShadow = RoundTenths(0.004 * shadow, 1.5);
    values.m_dHighlight = RoundTenths(highlight + share * given, 1.5);
}

// Answers the saturation. `histogram` is by blue, green and red, each a part of its `maximum`.
double AutoAdjustColor(std::vector<uint32_t>& histogram, const FColorInt& maximum, FColorFloat& gains) {
    // One pass for each channel, with steps of 1, 32 and 1024. Going upwards, cell i + step still
    // has its old count when it is added. The last cell along a channel has no neighbour and
    // stays.
    for (size_t step = 1; step < histogram.size(); step *= kCells) {  // cells come to hold blocks of 2 x 2 x 2
        for (size_t i = 0; i < histogram.size(); ++i) {
            if (i / step % kCells < kCells - 1) histogram[i] += histogram[i + step];
        }
    }
    double weights = 0;
    FColorFloat colors, shares, squares;
    for (size_t i = 0; i < histogram.size(); ++i) {
        if (histogram[i] == 0) continue;
        // The eighth root keeps large areas of one colour from deciding alone: a count of 255
        // weighs 1, and 65535 weighs only 3.
        const double weight = std::pow(histogram[i] + 1.0, 0.125) - 1;
        // Takes the index apart as the caller built it, red running fastest. Cells count from 1 to
        // 32.
        const FColorFloat color(static_cast<double>(i % kCells + 1), static_cast<double>(i / kCells % kCells + 1),
                                static_cast<double>(i / kCells / kCells + 1));
        const FColorFloat share = color / (color.r + color.g + color.b + 1);
        weights += weight;
        colors += color * weight;
        shares += share * weight;
        squares += share * share * weight;
    }
    // The mean cell as a part of 32, scaled back by each channel's maximum. The added 100 keeps
    // the divisions below away from zero.
    const FColorFloat white =
        (FColorFloat(maximum) * colors / (weights * kCells) + FColorFloat(100)) *
        FColorFloat(cfCentroidColorWeights[0], cfCentroidColorWeights[1], cfCentroidColorWeights[2]);
    const double least = std::min({white.r, white.g, white.b});
    // The weakest channel keeps 1 and the others are lowered, by the root only: one four times as
    // strong gets 0.5.
    gains = {std::sqrt(least / white.r), std::sqrt(least / white.g), std::sqrt(least / white.b)};
    gains = CMYFilterToRGBGains(RGBGainsToCMYFilter(gains));

    shares = shares / weights;
    const FColorFloat variance = squares / weights - shares * shares;
    // Rounding can take the variance slightly below zero. With a single colour the deviation is 0,
    // the exponential vanishes and the saturation is 0.7; from a deviation of about 0.13 on it
    // turns negative.
    const double deviation = std::sqrt(std::max(0.0, variance.r + variance.g + variance.b));
    return RoundTenths(0.7 * (1 - 2 * std::exp(-0.09 / deviation)), 1);
}

}  // namespace

AutoAdjustValues CalculateAutoAdjustSettings(const FPixmapTemplate<FPixelClass48SRGB>& image, const Table& forward,
                                             const Table& inverse, double givenExposure, FColorFloat& gains) {
    AutoAdjustValues values;
    gains = FColorFloat(1);
    // Starts at 1 so that the scale of the cells never divides by zero.
    FColorInt maximum(1);
    bool isEmpty = true;
    ForMeans(image, 0, [&](const FColorInt& c) {
        maximum = {std::max(maximum.r, c.r), std::max(maximum.g, c.g), std::max(maximum.b, c.b)};
        isEmpty = false;
    });
    // Too small a picture keeps neutral gains and sliders at 0. Otherwise the second pass finds
    // samples too, so the histograms aren't empty.
    if (isEmpty) return values;

    const int uiNLUMABINS = forward[kBrightest] / 16 + 1;
    std::vector<int> luma(static_cast<size_t>(std::max(uiNLUMABINS, 0)));
    std::vector<uint32_t> colors(kCells * kCells * kCells);
    auto cell = [](int value, int most) {
        // Fixed point with 24 fractional bits. One less than 32 whole cells, so that a value equal
        // to the maximum lands in cell 31 and the product fits an int.
        constexpr int kScale = kCells * (1 << 24) - 1;
        return static_cast<size_t>(std::max(0, value) * (kScale / most) >> 24);
    };
    // Leaves out a tenth on each side. The samples are among those of the first pass, so none
    // exceeds the maximum.
    ForMeans(image, 0.1, [&](const FColorInt& c) {
        const int brightness = static_cast<int>(std::floor(0.3 * c.r + 0.5 * c.g + 0.2 * c.b));
        const int uiLumaIdx = forward[static_cast<uint32_t>(brightness)] / 16;
        F_ASSERT("Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings", uiLumaIdx >= 0 && uiLumaIdx < uiNLUMABINS);
        ++luma[static_cast<size_t>(uiLumaIdx)];
        ++colors[(cell(c.b, maximum.b) * kCells + cell(c.g, maximum.g)) * kCells + cell(c.r, maximum.r)];
    });
    AutoAdjustSliders(luma, forward, inverse, givenExposure, values);
    values.m_dSaturation = AutoAdjustColor(colors, maximum, gains);
    return values;
}

}  // namespace FPixelProc2
