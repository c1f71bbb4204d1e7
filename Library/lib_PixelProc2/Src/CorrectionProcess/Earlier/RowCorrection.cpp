/*
 * Corrects raw rows in place with 32-bit fixed-point arithmetic. For each row of a picture the
 * gains and the drift are interpolated first and then handed to the row function. There a sample
 * is corrected by its left neighbour and loses offset and drift, the polynomial mixes the three
 * channels, and the gain comes last. The factors are converted to fixed point before the loop over
 * the pixels.
 */
#include "Library/lib_PixelProc2/Src/CorrectionProcess/Earlier/RowCorrection.h"

#include <algorithm>
#include <array>

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/CorrectionProcess/Earlier/GainRows.h"

namespace FPixelProc2 {

namespace {

// Fixed-point numbers with 14 fractional bits. What is too large wraps, as calibration data may make it.
using Fixed = uint32_t;
using FixedColor = std::array<Fixed, 3>;

Fixed ToFixed(double value) {
    // Cuts towards zero, so 0.1 becomes 1638. Negative values live on as two's complement in the
    // unsigned type, where overflow wraps instead of being undefined.
    return static_cast<Fixed>(static_cast<int>(Limit(value * 16384, -2147483647.0, 2147483647.0)));
}
FixedColor ToFixed(const FColorFloat& c) { return {ToFixed(c.r), ToFixed(c.g), ToFixed(c.b)}; }
// The cast back to int lets the shift keep the sign. It rounds down, so -1 stays -1.
int Whole(Fixed value) { return static_cast<int>(value) >> 14; }

class PostPoly {
public:
    explicit PostPoly(const FPostPolyMatrix& matrix) {
        for (size_t c = 0; c < 3; ++c)
            for (size_t i = 0; i < 9; ++i) m_aCoef[c][i] = ToFixed(matrix.coef[c][i]);
    }
    FixedColor operator()(FixedColor color) const {
        auto product = [](Fixed a, Fixed b) { return static_cast<Fixed>(Whole(a * b)); };
        // A copy, so each channel is mixed from the unmixed values although `color` changes below.
        const auto [r, g, b] = color;
        // Unsigned shifts keep squares right up to 65535; signed ones would go wrong from 46341
        // on.
        const Fixed rr = r * r >> 14, gg = g * g >> 14, bb = b * b >> 14;  // never negative
        const Fixed terms[] = {
            rr, gg, bb, product(r, g), product(r, b), product(g, b), product(rr, r), product(gg, g), product(bb, b)};
        for (size_t c = 0; c < 3; ++c) {
            // Coefficients have 14 fractional bits and terms none, so one shift at the end is
            // enough: r = 16384 with 0.5 for RR adds 8192 * 16384 >> 14 = 8192.
            Fixed sum = 0;
            for (size_t i = 0; i < 9; ++i) sum += m_aCoef[c][i] * terms[i];
            color[c] += static_cast<Fixed>(Whole(sum));
        }
        return color;
    }

private:
    std::array<std::array<Fixed, 9>, 3> m_aCoef;
};

}  // namespace

FColorFloat FPostPolyMatrix::Transform(const FColorFloat& color) const {
    const FColorInt c(color);
    const FixedColor mixed =
        PostPoly(*this)({static_cast<Fixed>(c.r), static_cast<Fixed>(c.g), static_cast<Fixed>(c.b)});
    return FColorInt(static_cast<int>(mixed[0]), static_cast<int>(mixed[1]), static_cast<int>(mixed[2]));
}

FDriftCorrection::LineDef GetInterpolatedDriftLine(const FDriftCorrection& drift, int row, int rows) {
    // Treated as a table of two rows, so row 25 of 101 gives 0.25.
    const double t = TableRow<double>(2, row, rows);
    return {InterpolateValue(drift.top.slope, drift.bottom.slope, t),
            InterpolateValue(drift.top.base, drift.bottom.base, t)};
}

void CorrectionProcessRowWithPostPoly(std::span<FPixelClass48SRGB> row, const CorrectionProcess& correction,
                                      const FDriftCorrection::LineDef& drift, std::span<const FColorFloat32> gainRow) {
    const auto cols = static_cast<int>(row.size());
    if (cols == 0) return;
    const PostPoly postPoly(correction.polynomial);
    const FixedColor diffGain = ToFixed(correction.diffGain), diffSquareGain = ToFixed(correction.diffSquareGain);
    const FixedColor periodicGain = ToFixed(correction.periodicGain);
    const FixedColor periodicOffset = ToFixed(correction.periodicOffset), offset = ToFixed(correction.offset);
    // The slope spans the row, so a column gets its share: 50 over 100 columns is 0.5, or 8192.
    const FixedColor base = ToFixed(drift.base), step = ToFixed(drift.slope / cols);
    // Eight bits more than the other factors have, because the walk adds a slope cut to a whole
    // number at each column and that error adds up.
    const FColorFloat outGain = correction.outGain * 0x1p22;  // whole numbers with 22 fractional bits
    const std::vector<float> gains[] = {ChannelGains(gainRow, &FColorFloat32::r, outGain.r),
                                        ChannelGains(gainRow, &FColorFloat32::g, outGain.g),
                                        ChannelGains(gainRow, &FColorFloat32::b, outGain.b)};
    using Walk = GainWalk<double, int64_t>;
    // The 2 avoids a division by zero for a single gain. 11 gains over 4000 columns lie 400 apart.
    const float spacing = static_cast<float>(cols) / static_cast<float>(std::max<size_t>(gainRow.size(), 2) - 1);
    // The walks point into `gains`, which must outlive them, and read their first point at once,
    // so `gainRow` must not be empty.
    Walk walks[] = {Walk(gains[0], spacing), Walk(gains[1], spacing), Walk(gains[2], spacing)};

    // The first pixel counts as its own neighbour, so its difference is 0.
    int16_t left[] = {row[0].r, row[0].g, row[0].b};  // as it was
    for (int x = 0; x < cols; ++x) {
        int16_t* samples = &row[static_cast<size_t>(x)].r;
        FixedColor color;
        for (size_t c = 0; c < 3; ++c) {
            const auto value = static_cast<Fixed>(samples[c]), before = static_cast<Fixed>(left[c]);
            const Fixed difference = value - before;
            // 1000 after 900 with a diffGain of 0.1 gives 16384000 + 100 * 1638, which the shift
            // below turns into 1009.
            Fixed sum = (value << 14) + difference * diffGain[c] + (difference * difference >> 14) * diffSquareGain[c];
            if (correction.period >= 2 && x % correction.period == 0)
                sum += before * periodicGain[c] + periodicOffset[c];
            // The distance from the middle is negated here, so adding it takes the drift away.
            sum += step[c] * static_cast<Fixed>(cols / 2 - x) - offset[c] - base[c];
            color[c] = static_cast<Fixed>(Whole(sum));
            // Must happen before the result overwrites the sample, as the next pixel is compared
            // with the raw value.
            left[c] = samples[c];
        }
        color = postPoly(color);
        // A gain of 1.5 is 6291456 in the walk and 24576 after the shift by 8; 1000 * 24576 >> 14
        // is 1500.
        for (size_t c = 0; c < 3; ++c)
            samples[c] =
                static_cast<int16_t>(std::clamp(Whole(color[c] * static_cast<Fixed>(walks[c](x) >> 8)), -32768, 32000));
    }
}

void CorrectionProcessImage(FPixmapTemplate<FPixelClass48SRGB>& image, const CorrectionProcess& correction,
                            const FDriftCorrection& drift, const F2DTable<const FColorFloat32>& gains) {
    std::vector<FColorFloat32> gainRow;
    for (int y = 0; y < image.GetRows(); ++y) {
        GetInterpolatedSpatialGainRow(gains, y, image.GetRows(), gainRow);
        CorrectionProcessRowWithPostPoly({image.GetRowPtr(y), static_cast<size_t>(image.GetCols())}, correction,
                                         GetInterpolatedDriftLine(drift, y, image.GetRows()), gainRow);
    }
}

}  // namespace FPixelProc2
