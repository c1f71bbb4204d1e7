/*
 * Finds brightness percentiles by counting the pixels at each of 32768 levels and walking up the
 * counts until the wanted share is reached. One pass takes the mean of the three channels as the
 * level; an optional pass before it takes the largest channel and notes the highest sample of each
 * channel on the way.
 */
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/Percentiles.h"

#include <algorithm>

namespace {

// Of what `levelOf` tells of the limited samples of each pixel.
template <class Pixel, class LevelOf>
std::vector<int16_t> PercentilesOf(const FPixmapTemplate<Pixel>& image, const FRect& area,
                                   std::span<const float> shares, const LevelOf& levelOf) {
    std::vector<int16_t> percentiles(shares.size());
    if (area.IsEmpty()) return percentiles;
    std::vector<uint32_t> counts(32768);
    // Negative samples count as 0, which keeps the level a valid index into the counts.
    auto limited = [](int sample) { return std::clamp(sample, 0, 32767); };
    for (int y = area.GetTop(); y < area.GetBottom(); ++y)
        for (const Pixel *p = image.PixelAt(area.GetLeft(), y), *end = p + area.GetCols(); p < end; ++p)
            ++counts[static_cast<size_t>(levelOf(limited(p->r), limited(p->g), limited(p->b)))];

    const int64_t pixels = int64_t{area.GetCols()} * area.GetRows();
    // The walk goes on from one share to the next and does not turn back, so the shares must
    // ascend; a smaller one after a larger repeats its value. For four pixels at 10, 20, 30 and
    // 40, a share of 0.5 wants 2 pixels and gives 20.
    int64_t sum = counts[0];
    size_t value = 0;
    for (size_t i = 0; i < shares.size(); ++i) {
        const auto wanted = static_cast<int64_t>(shares[i] * static_cast<float>(pixels));
        while (sum < wanted && value + 1 < counts.size()) sum += counts[++value];
        percentiles[i] = static_cast<int16_t>(value);
    }
    return percentiles;
}

}  // namespace

template <class Pixel>
std::vector<int16_t> CalcHist(const FPixmapTemplate<Pixel>& image, const FRect& area, std::span<const float> shares,
                              int margin, BrightestChannels* brightest) {
    // The rectangle ends before its right and bottom edges, hence the + 1 to include them. The
    // margin comes off after the area is limited to the picture.
    const FRect inner(std::max(area.GetLeft(), 0) + margin, std::max(area.GetTop(), 0) + margin,
                      std::min(area.GetRight() + 1, image.GetCols()) - margin,
                      std::min(area.GetBottom() + 1, image.GetRows()) - margin);
    if (brightest) {
        FColorInt most(0);
        brightest->m_aPercentiles = PercentilesOf(image, inner, shares, [&](int r, int g, int b) {
            most = {std::max(most.r, r), std::max(most.g, g), std::max(most.b, b)};
            return std::max({r, g, b});
        });
        // Filled by the pass above as a side effect, so it can be read only now; it stays 0 for an
        // empty area.
        brightest->m_Most = most;
    }
    return PercentilesOf(image, inner, shares, [](int r, int g, int b) { return (r + g + b) / 3; });
}

template std::vector<int16_t> CalcHist(const FPixmapTemplate<FPixelClass48RGB>&, const FRect&, std::span<const float>,
                                       int, BrightestChannels*);
template std::vector<int16_t> CalcHist(const FPixmapTemplate<FPixelClass48SRGB>&, const FRect&, std::span<const float>,
                                       int, BrightestChannels*);
