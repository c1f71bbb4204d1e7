/*
 * Estimates row offsets in steps that build on each other: a trimmed mean for each window of a
 * row, a choice or blend of the two sides, a median over three rows, and exponential smoothing
 * down and up. Rows outside the active area are filled before the median, so the later steps see a
 * value for each row. The result is split into a mean, which is returned, and the rows' deviations
 * from it, which go to `rowOffsets`.
 */
#include "Library/lib_PixelProc2/Src/CorrectionProcess/Earlier/RowOffsets.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

namespace FPixelProc2 {

namespace {

// 11 fractional bits, cut towards zero.
int64_t ToFixed(double value) { return static_cast<int64_t>(Limit(value * 2048, -2147483647.0, 2147483647.0)); }

// The mean of a row's samples in the window, without the smallest and the largest one. `drift` has been added to them.
double TrimmedMean(const FPixelClass48SRGB* row, int16_t FPixelClass48SRGB::*channel, const ColumnWindow& window,
                   double diffGain, int64_t drift) {
    int64_t sum = 0, least = INT64_MAX, most = INT64_MIN;
    for (int x = window.first; x <= window.last; ++x) {
        const int value = row[x].*channel, before = row[x - 1].*channel;
        // Reads the column before the window too, so `first` must be at least 1.
        const int64_t sample = value * 2048 + (value - before) * ToFixed(diffGain) - drift;
        sum += sample, least = std::min(least, sample), most = std::max(most, sample);
    }
    // Two samples are gone, so columns 1 to 4 divide by 4 - 1 - 1 = 2. The check of the windows in
    // EstimateRowOffsets keeps this above 0.
    return static_cast<double>(sum - least - most) / ((window.last - window.first - 1) * 2048);
}

FColorFloat GetRowOffset(const FPixelClass48SRGB* row, const ColumnWindow& left, const ColumnWindow& right,
                         const FColorFloat& diffGain, const FDriftCorrection::LineDef& drift) {
    constexpr double kBright = 100;  // not dark any more
    auto estimate = [&](const ColumnWindow& window, int side) {
        auto channel = [&](auto sample, double FColorFloat::*value) {
            // The drift at the picture's edge stands for the whole window: base 3 and slope 10
            // give -2 on the left and 8 on the right.
            return TrimmedMean(row, sample, window, diffGain.*value,
                               ToFixed(drift.base.*value) + side * ToFixed(drift.slope.*value * 0.5));
        };
        return FColorFloat(channel(&FPixelClass48SRGB::r, &FColorFloat::r),
                           channel(&FPixelClass48SRGB::g, &FColorFloat::g),
                           channel(&FPixelClass48SRGB::b, &FColorFloat::b));
    };
    // One bright channel is enough to reject a window.
    auto isDark = [](const FColorFloat& c) { return c.r < kBright && c.g < kBright && c.b < kBright; };
    const FColorFloat a = estimate(left, -1), b = estimate(right, 1);
    if (!isDark(a)) return isDark(b) ? b : FColorFloat();
    // The right side counts three times as much: 4 on the left and 8 on the right give 7.
    return isDark(b) ? (a + b * 3) / 4 : a;
}

}  // namespace

FColorFloat EstimateRowOffsets(std::span<FColorFloat> rowOffsets, const FPixmapTemplate<FPixelClass48SRGB>& image,
                               const ColumnWindow& left, const ColumnWindow& right, const FColorFloat& diffGain,
                               const FDriftCorrection& drift, double scale, double timeConstant, const FRect& active,
                               bool commonPattern) {
    const auto rows = static_cast<int>(rowOffsets.size());
    const int top = std::max(active.GetTop(), 0), bottom = std::min(active.GetBottom(), rows);
    auto fits = [&](const ColumnWindow& window) {
        return window.first >= 1 && window.last < image.GetCols() && window.last - window.first >= 3;
    };
    std::ranges::fill(rowOffsets, FColorFloat());
    // The negated comparisons refuse NaN as well. The conditions on 2 * top and 2 * bottom keep
    // the sources of the copies below within the rows.
    if (!fits(left) || !fits(right) || !(timeConstant > 0) || !(scale > 0) || bottom - top <= 9 || 2 * top > rows ||
        2 * bottom < rows || rows > image.GetRows())
        return {};

    std::vector<FColorFloat> offsets;
    for (int y = 0; y < rows; ++y)
        offsets.push_back(
            GetRowOffset(image.GetRowPtr(y), left, right, diffGain, GetInterpolatedDriftLine(drift, y, rows)));
    // With top = 20, rows 20 to 39 go to rows 0 to 19, in the same order and not mirrored.
    std::copy_n(offsets.begin() + top, top, offsets.begin());
    // With 1000 rows and bottom = 990, rows 980 to 989 go to rows 990 to 999.
    std::copy(offsets.begin() + 2 * bottom - rows, offsets.begin() + bottom, offsets.begin() + bottom);

    const size_t last = offsets.size() - 1;
    auto median = [](double a, double b, double c) { return std::max(std::min(a, b), std::min(std::max(a, b), c)); };
    // Removes outliers of single rows: 3, 50, 5 gives 5. It reads `offsets` and writes
    // `rowOffsets`, so the neighbours are still unfiltered.
    for (size_t i = 1; i < last; ++i) {
        const FColorFloat &a = offsets[i - 1], &b = offsets[i], &c = offsets[i + 1];
        rowOffsets[i] = {median(a.r, b.r, c.r), median(a.g, b.g, c.g), median(a.b, b.b, c.b)};
    }
    rowOffsets[last] = (offsets[last - 1] + offsets[last]) / 2;
    // Uses medians, so it must follow the loop. Row 3 exists because more than 9 active rows were
    // demanded.
    rowOffsets[0] = (rowOffsets[1] + rowOffsets[3]) / 2;

    // Down and up again. The way back goes on from where the first one ended, so the last rows keep some of the mean.
    const double alpha = 1 - std::exp(-1 / timeConstant);
    // A time constant of 10 gives an alpha of about 0.095. Smoothing in one direction lags behind;
    // the way back up balances that.
    FColorFloat state = rowOffsets[0], mean;
    for (FColorFloat& offset : rowOffsets) {
        state += (offset - state) * alpha;
        offset = state;
        mean += offset;
    }
    mean /= rows;
    for (size_t i = rowOffsets.size(); i-- > 0;) {
        state += (rowOffsets[i] - mean - state) * alpha;
        rowOffsets[i] = state * scale;
    }

    if (commonPattern) {
        FColorFloat products;
        double squares = 0;
        auto common = [](const FColorFloat& c) { return (c.r + 2 * c.g + c.b) / 4; };
        for (const FColorFloat& offset : rowOffsets) {
            products += offset * common(offset);
            squares += common(offset) * common(offset);
        }
        // The least-squares factor of each channel: one that is twice the common course in each
        // row gets 2. If the common course is 0 throughout, the offsets become 0.
        const FColorFloat strength = squares > 0 ? products / squares : FColorFloat();
        for (FColorFloat& offset : rowOffsets) offset = strength * common(offset);
    }
    return mean * scale;
}

}  // namespace FPixelProc2
