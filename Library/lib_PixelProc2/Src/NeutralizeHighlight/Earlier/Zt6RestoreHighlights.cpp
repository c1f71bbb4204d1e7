/*
 * Rebuilds blue where it clips, from the blue to green ratio of unclipped pixels with a similar
 * mix of red and green, then draws green and blue towards red. The steps build on each other: lone
 * flags go first, the marks come from the cleaned flags, and the ratios are learnt before any
 * pixel changes. Only then do bands of rows restore the image, each writing its own pixels and
 * reading flags, marks and ratios that no longer change. The caller's flags stay cleaned.
 */
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/Zt6RestoreHighlights.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace FPixelProc2 {

namespace {

using Image = FPixmapTemplate<FPixelClassFlt32RGB>;
using Flags = FPixmapTemplate<FPixelClass24RGB>;
using Map = FPixmapTemplate<FPixelClass8Mono>;

// Each sees what was cleared before it.
void RemoveLoneFlags(Flags& clipped) {
    for (int y = 1; y < clipped.GetRows() - 1; ++y)
        for (int x = 1; x < clipped.GetCols() - 1; ++x)
            for (uint8_t FPixelClass24RGB::*c : {&FPixelClass24RGB::r, &FPixelClass24RGB::g, &FPixelClass24RGB::b}) {
                int set = 0;
                for (int i = 0; i < 9; ++i) set += clipped.PixelAt(x - 1 + i % 3, y - 1 + i / 3)->*c != 0;
                // The single flag may be a neighbour's; the centre is then 0 already and the write
                // changes nothing. Two flags side by side both count 2 and stay.
                if (set == 1) clipped.PixelAt(x, y)->*c = 0;
            }
}

// Marks 5 x 5 pixels around those of which two channels clip.
void MarkTwoClipped(const Flags& clipped, Map& marks) {
    for (int y = 2; y < clipped.GetRows() - 2; ++y)
        for (int x = 2; x < clipped.GetCols() - 2; ++x) {
            const FPixelClass24RGB& flags = *clipped.PixelAt(x, y);
            if ((flags.r != 0) + (flags.g != 0) + (flags.b != 0) < 2) continue;
            // Marks are set, not added up, so overlapping squares still leave 1 and CountAround
            // counts pixels.
            for (int i = y - 2; i <= y + 2; ++i) std::fill_n(marks.PixelAt(x - 2, i), 5, FPixelClass8Mono{1});
        }
}

// Blue in parts of green, by how much of red and green is red.
class BlueRatios {
public:
    void Learn(const Image& image, const Flags& clipped, const FRect& area) {
        for (int y = area.GetTop(); y <= area.GetBottom(); ++y)
            for (int x = area.GetLeft(); x <= area.GetRight(); ++x) {
                const FPixelClassFlt32RGB& p = *image.PixelAt(x, y);
                if (clipped.PixelAt(x, y)->b != 0 || !(p.r + p.g > kBright)) continue;
                // At least 1 each, so neither the ratio nor the index divides by 0. Red and green
                // of 3000 with blue of 1500 add 0.5 to entry 127.
                const float r = std::max(p.r, 1.0f), g = std::max(p.g, 1.0f);
                m_aRatios[GetIndex(r, g)] += std::max(p.b, 1.0f) / g;
                ++m_aCounts[GetIndex(r, g)];
            }
    }
    // Gaps repeat what lies before them, the first one what lies behind.
    void Finish() {
        // Turns sums into means, so it must run once, after all learning. Going downwards, `last`
        // ends as the mean of the lowest filled entry, which the second loop needs for gaps before
        // it. Filled entries 10 and 20 thus serve 0 to 19 and 20 to 255.
        float last = 0;
        for (size_t i = kSize; i-- > 0;) {
            if (m_aCounts[i] > 0) last = m_aRatios[i] /= static_cast<float>(m_aCounts[i]);
        }
        for (size_t i = 0; i < kSize; ++i) last = m_aRatios[i] = m_aCounts[i] > 0 ? m_aRatios[i] : last;
    }
    float EstimateBlue(const FPixelClassFlt32RGB& p) const {
        const float ratio = m_aRatios[GetIndex(p.r, p.g)];
        // A ratio of 0 means that nothing was learnt, and blue stays. With 0.5 learnt, red and
        // green of 6000 give blue of 3000.
        return ratio > 0 ? std::min(ratio * p.g, 32767.0f) : p.b;
    }

private:
    static constexpr size_t kSize = 256;
    static constexpr float kBright = 4000;
    static size_t GetIndex(float r, float g) { return static_cast<size_t>(Limit(r * 255 / (r + g), 0.0f, 255.0f)); }

    std::array<float, kSize> m_aRatios{};  // all 0 when nothing was learnt
    std::array<int, kSize> m_aCounts{};
};

int CountAround(const Map& marks, int x, int y) {
    int count = 0;
    // Pixels in the first two columns and rows count as unmarked, while windows at the right and
    // bottom are only cut short.
    if (x < 2 || y < 2) return 0;
    for (int j = y - 2; j <= std::min(y + 2, marks.GetRows() - 1); ++j)
        for (int i = x - 2; i <= std::min(x + 2, marks.GetCols() - 1); ++i) count += *marks.PixelAt(i, j);
    return count;
}

void RepairPix(FPixelClassFlt32RGB& p, int clippedAround, double threshold) {
    const auto [least, most] = std::minmax({p.r, p.g, p.b});
    const double middle = double{p.r} + p.g + p.b - least - most;
    // The brightest channel counts twice, the middle one once. With a threshold of 10000, channels
    // of 11000 and 10000 give 10667 and so about 0.67.
    const double bright = Limit((most * 2 / 3.0 + middle / 3 - threshold) / 1000, 0.0, 1.0);
    // All 25 pixels marked make `clipped` 1. Either measure alone at 1 gives a weight of about
    // 0.71; green and blue become equal to red only when both are 1. Red itself never changes.
    const double clipped = clippedAround * 0.04, weight = std::sqrt((clipped * clipped + bright * bright) * 0.5);
    auto blend = [&](float value) { return static_cast<float>((1 - weight) * value + weight * p.r); };
    p.g = blend(p.g), p.b = blend(p.b);
}

}  // namespace

void Zt6RestoreHighlights(Image& image, Flags& clipped, double threshold, const FRect& given) {
    FHiResTimer timer;
    auto logTime = [&](const char* what) {
        // The timer restarts after each message, so each time covers one step.
        FDebugPrintf("%s time: %gs\n", what, timer.Elapsed());
        timer.Start();
    };
    timer.Start();
    RemoveLoneFlags(clipped);
    logTime("Remove lone saturated pixels");

    const int cols = image.GetCols(), rows = image.GetRows();
    std::vector<FPixelClass8Mono> marked(static_cast<size_t>(cols) * static_cast<size_t>(rows));
    Map marks(marked.data(), cols, rows);
    MarkTwoClipped(clipped, marks);
    logTime("SatMap Filter");

    // The last column and row are included. Flags and marks cover the whole picture, but learning
    // and restoring keep to this area.
    const FRect area(std::max(given.GetLeft(), 0), std::max(given.GetTop(), 0), std::min(given.GetRight(), cols - 1),
                     std::min(given.GetBottom(), rows - 1));
    BlueRatios ratios;
    ratios.Learn(image, clipped, area);
    logTime("Sum corrections");
    ratios.Finish();
    logTime("Calculate correction means");

    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        // The bands divide the whole picture, so each is cut to the area; one that lies outside
        // does nothing.
        for (int y = std::max(first, area.GetTop()); y <= std::min(last, area.GetBottom()); ++y)
            for (int x = area.GetLeft(); x <= area.GetRight(); ++x) {
                FPixelClassFlt32RGB& p = *image.PixelAt(x, y);
                // Blue comes first, since RepairPix judges brightness by all three channels and
                // blends the new blue.
                if (clipped.PixelAt(x, y)->b != 0) p.b = ratios.EstimateBlue(p);
                RepairPix(p, CountAround(marks, x, y), threshold);
            }
    });
    logTime("Restore");
}

}  // namespace FPixelProc2
