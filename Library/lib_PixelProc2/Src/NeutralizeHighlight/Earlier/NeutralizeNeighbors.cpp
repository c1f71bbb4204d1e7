/*
 * Looks for pixels far above the neutral end colour and gives reddish ones near them the neutral
 * shares, keeping the sum of their channels. Neutralizer holds the thresholds and both tests, for
 * 16-bit and float pixels alike. The entry points check that the values are usable, build one and
 * walk the rows with it. Pixels change in place during the walk, so later tests see earlier
 * results.
 */
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/NeutralizeNeighbors.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

namespace FPixelProc2 {

namespace {

// Which pixels are far beyond saturation, and what they do to one beside them. Whole numbers are cut off.
template <class Pixel>
class Neutralizer {
public:
    // An end of (500, 1000, 600) gives whole-number limits of 531 for red and 1062 + 637 = 1699
    // for green plus blue. The reddish factor is 1280 * 1600 / 500 = 4096, so a pixel counts once
    // 4 times its red exceeds green plus blue. That is 0.8 of the neutral colour's own red ratio.
    // Red of the end must not be 0.
    Neutralizer(const FColorInt& end, const FColorFloat& share)
        : m_fRed(Cut(end.r * 1.0625)),
          m_fOthers(Cut(end.g * 1.0625) + Cut(end.b * 1.0625)),
          m_fReddish(Cut(1280 * (FColorFloat(end).g + end.b) / end.r)),
          m_Share(share) {}

    bool Outshines(const Pixel& p) const { return p.r > m_fRed && p.g + p.b > m_fOthers; }
    void operator()(Pixel& p) const {
        if (!(m_fReddish * p.r > 1024.0 * (p.g + p.b))) return;
        // The sum must be taken before the first channel is overwritten.
        const double sum = p.r + p.g + p.b, half = kWhole ? 0 : 0.5;
        auto part = [&](double share) { return static_cast<Sample>(Limit(Cut(sum * share + half), kLeast, kMost)); };
        p.r = part(m_Share.r), p.g = part(m_Share.g), p.b = part(m_Share.b);
    }

private:
    using Sample = typename Pixel::Sample;
    // For float, min() would be the smallest positive number, so lowest() is needed.
    static constexpr double kLeast = std::numeric_limits<Sample>::lowest(), kMost = std::numeric_limits<Sample>::max();
    static constexpr bool kWhole = std::is_integral_v<Sample>;
    static double Cut(double value) { return kWhole ? std::floor(value) : value; }

    double m_fRed, m_fOthers;
    double m_fReddish;  // 1024 times the least ratio of red to the others that counts as reddish
    FColorFloat m_Share;
};

template <class Pixel>
void NeutralizeAround(Pixel* row, Pixel* above, Pixel* below, int cols, const Neutralizer<Pixel>& neutralize) {
    // Neighbours are reached one column farther out than centres, so the second column from either
    // edge can still change.
    for (int x = 2; x < cols - 2; ++x) {
        if (!neutralize.Outshines(row[x])) continue;
        for (int i = x - 1; i <= x + 1; ++i) {
            neutralize(above[i]);
            if (i != x) neutralize(row[i]);
            neutralize(below[i]);
        }
    }
}

// Red of the end is a divisor in Neutralizer. The green range rules out values that are all 0 or
// start beyond their end.
bool IsUsable(const NeutralizationValues& values) { return values.end.g - values.start.g >= 100 && values.end.r > 0; }
Neutralizer<FPixelClass48SRGB> MakeNeutralizer(const NeutralizationValues& values) {
    return {values.end, FColorFloat(values.share) / 4096};
}

}  // namespace

void NeutralizeNeighborsRow1(std::span<FPixelClass48SRGB> row, FPixelClass48SRGB* above, FPixelClass48SRGB* below,
                             const NeutralizationValues& values) {
    if (IsUsable(values))
        NeutralizeAround(row.data(), above, below, static_cast<int>(row.size()), MakeNeutralizer(values));
}

void NeutralizeNeighborsRow2(std::span<FPixelClass48SRGB> row, FPixelClass48SRGB* above, FPixelClass48SRGB* below,
                             const NeutralizationValues& values) {
    if (!IsUsable(values)) return;
    const auto neutralize = MakeNeutralizer(values);
    auto along = [&](FPixelClass48SRGB* pixels, int x, int reach) {
        for (int i = x - reach; i <= x + reach; ++i) neutralize(pixels[i]);
    };
    for (int x = 2; x < static_cast<int>(row.size()) - 2; ++x) {
        // Read before the block below, which may change this very pixel and with it the answer.
        const bool fromBelow = neutralize.Outshines(below[x]);
        if (neutralize.Outshines(above[x])) {
            for (int i : {x - 2, x - 1, x + 1, x + 2}) neutralize(above[i]);
            along(row.data(), x, 2);
            along(below, x, 1);
        }
        // Unlike one above, a bright pixel below leaves its own row alone and reaches only the two
        // rows over it.
        if (fromBelow) {
            along(row.data(), x, 2);
            along(above, x, 1);
        }
    }
}

void NeutralizeNeighborsZt6(FPixmapTemplate<FPixelClassFlt32RGB>& image, const FColorFloat& neutral,
                            const FColorFloat& saturation) {
    const FColorFloat whole(std::trunc(saturation.r), std::trunc(saturation.g), std::trunc(saturation.b));
    const FColorInt end = BrightestNeutral(neutral, whole * 1.125);
    // Also catches the black that BrightestNeutral returns without a usable colour, before it
    // becomes a divisor.
    if (std::min({end.r, end.g, end.b}) < 150) return;
    const FColorFloat levels(end);
    const Neutralizer<FPixelClassFlt32RGB> neutralize(end, levels / (levels.r + levels.g + levels.b));
    for (int y = 1; y < image.GetRows() - 1; ++y)
        NeutralizeAround(image.GetRowPtr(y), image.GetRowPtr(y - 1), image.GetRowPtr(y + 1), image.GetCols(),
                         neutralize);
}

}  // namespace FPixelProc2
