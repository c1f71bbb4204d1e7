/*
 * Computes the weighted mean of each window from a histogram rather than from its pixels. The
 * constructor tabulates, for each bin a middle pixel can fall into, the weights of the bins around
 * it. Filter then moves eight windows, one below the other, along the rows: a column enters at the
 * right, eight means are taken, and a column leaves at the left. The histogram has to be empty
 * again before the next eight rows.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/HistBilateralFilter.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

namespace {

// A bin spans 16 levels, so 1024 of them cover 0 to 16383.
constexpr int kBins = 1024, kWidthBits = 4;
constexpr float kWeightFloor = 0.25f;

using Double2 = double __attribute__((vector_size(16)));

}  // namespace

HistBilateralFilter::HistBilateralFilter(const FPixelProc2::NoiseModelOf<double>& noise, float noiseScaling,
                                         int windowSize)
    : BlueFilter(windowSize) {
    for (int bin = 0; bin < kBins; ++bin) {
        const double variance = noise.Variance(static_cast<double>(bin << kWidthBits)) / noiseScaling;
        auto weight = [&](int other) {
            const double distance = (bin - other) << kWidthBits;
            return static_cast<float>(std::exp(-distance * distance / variance));
        };
        // Keeps the run within the bins; the loops below end it where the weight drops under the
        // floor. With a variance of 1000, bins 1 and 2 away weigh 0.77 and 0.36 and stay, while 3
        // away weighs 0.10 and is left out.
        const int reach = static_cast<int>(std::min(variance, 16383.0)) >> kWidthBits;
        int first = bin, last = bin;
        while (first > std::max(bin - reach, 0) && weight(first - 1) >= kWeightFloor) --first;
        while (last < std::min(bin + reach, kBins - 1) && weight(last + 1) >= kWeightFloor) ++last;

        // Five bins get a count of 8, filled up with zero weights. Near the top a run can thus
        // pass the last bin by up to 3, which is why the histogram has spare bins.
        m_aRuns.push_back({first, (last - first + 4) / 4 * 4, m_afWeights.size()});
        for (int other = first; other <= last; ++other) m_afWeights.push_back(weight(other));
        m_afWeights.resize(m_aRuns.back().weights + m_aRuns.back().count);
    }
}

void HistBilateralFilter::Filter(const BlueTile& tile, const FRect& area, Work& work, float* target) const {
    if (m_iHalf == 5)
        FilterWindows<5>(tile, area, work, target);
    else if (m_iHalf == 2)
        FilterWindows<2>(tile, area, work, target);
    else
        FilterWindows<0>(tile, area, work, target);
}

// With a `knownHalf` of 0 windows have any size.
template <int knownHalf>
void HistBilateralFilter::FilterWindows(const BlueTile& tile, const FRect& area, Work& work, float* target) const {
    // The known sizes fix the line length at compile time, so the tile must have lines of 544 as
    // well. Its border must be at least `half` in either case.
    const int half = knownHalf ? knownHalf : m_iHalf;
    const int line = knownHalf ? BlueTile::kLine : tile.GetLine(), left = knownHalf ? BlueTile::kLeft : tile.GetLeft();
    const int count = (BlueTile::kRows + 2 * half) * line;
    work.values.resize(static_cast<size_t>(count));
    work.bins.resize(static_cast<size_t>(count));
    double* const values = work.values.data();
    int32_t* const bins = work.bins.data();
    const float* samples = tile.Row(-half) - left;
    // Only the bin is limited, not the value: a sample of 20000 is counted in bin 1023 but enters
    // the mean as 20000.
    for (int i = 0; i < count; ++i) {
        values[i] = samples[i];
        bins[i] = static_cast<int32_t>(Limit(samples[i], 0.0f, 16383.0f)) >> kWidthBits;
    }

    // Eight rows at a time, whose windows share most pixels, in pairs. For every pair a bin holds the sum of its values
    // and their number in the upper window, then both for the lower one. These sums are exact, so it doesn't matter how
    // the windows got there.
    constexpr int kPairs = 4;
    const int windowRows = 2 * (half + kPairs);
    using Bin = Double4[kPairs];
    work.sums.assign(kPairs * (kBins + 4), Double4{});
    auto* const histogram = reinterpret_cast<Bin*>(work.sums.data());
    // Starts at a multiple of 8, so rows above the area may be written too. As a tile has 32 rows,
    // the last eight still end within it.
    for (int y = area.GetTop() / 8 * 8; y < area.GetBottom(); y += 2 * kPairs) {
        const int window = y * line + left;
        // Applies one column of samples to all eight windows. With a half of 5, pair 0 has row 0
        // in its upper window only, rows 1 to 10 in both and row 11 in its lower one; each further
        // pair lies two rows deeper.
        auto change = [=](int x, auto add) {
#pragma GCC unroll 18
            for (int row = 0; row < windowRows; ++row) {
                const int i = window + row * line + x;
                const double v = values[i];
                Bin& bin = histogram[bins[i]];
#pragma GCC unroll 4
                for (int pair = 0; pair < kPairs; ++pair) {
                    const int place = row - 2 * pair;
                    if (place == 0)
                        bin[pair] = add(bin[pair], Double4{v, 1, 0, 0});
                    else if (place == 2 * half + 1)
                        bin[pair] = add(bin[pair], Double4{0, 0, v, 1});
                    else if (place > 0 && place < 2 * half + 1)
                        bin[pair] = add(bin[pair], Double4{v, 1, v, 1});
                }
            }
        };
        auto enter = [](Double4 bin, Double4 sample) { return bin + sample; };
        auto leave = [](Double4 bin, Double4 sample) { return bin - sample; };
        auto clear = [](Double4, Double4) { return Double4{}; };

        for (int x = area.GetLeft() - half; x < area.GetLeft() + half; ++x) change(x, enter);
        for (int x = area.GetLeft(); x < area.GetRight(); ++x) {
            change(x + half, enter);
            for (int row = 0; row < 2 * kPairs; ++row) {
                const Run& run = m_aRuns[bins[window + (row + half) * line + x]];
                const double* weights = &m_afWeights[run.weights];
                // Seen as pairs of value sum and count, a bin has eight entries, one for each row,
                // so the same row in the next bin is 8 entries on.
                auto bin = reinterpret_cast<const Double2*>(histogram[run.first]) + row;
                Double2 sum{};
                for (int i = 0; i < run.count; i += 4)
                    for (int k = i; k < i + 4; ++k) sum += weights[k] * bin[2 * kPairs * k];
                target[(y + row) * BlueTile::kCols + x] = static_cast<float>(sum[0] / sum[1]);
            }
            change(x - half, leave);
        }
        // Only these columns are still in the windows, so emptying their bins empties the
        // histogram. That relies on the exact sums: bins that all samples have left are back at 0.
        for (int x = area.GetRight() - half; x < area.GetRight() + half; ++x) change(x, clear);
    }
}
