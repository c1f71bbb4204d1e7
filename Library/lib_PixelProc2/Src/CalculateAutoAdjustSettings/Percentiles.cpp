#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/Percentiles.h"

#include <algorithm>

template <class Pixel>
std::vector<int16_t> CalcHist(const FPixmapTemplate<Pixel>& image, const FRect& area, std::span<const float> shares) {
    const int left = std::max(area.GetLeft(), 0), right = std::min(area.GetRight(), image.GetCols() - 1);
    const int top = std::max(area.GetTop(), 0), bottom = std::min(area.GetBottom(), image.GetRows() - 1);
    std::vector<int16_t> percentiles(shares.size());
    if (left > right || top > bottom) return percentiles;

    std::vector<uint32_t> counts(32768);
    auto limited = [](int sample) { return std::clamp(sample, 0, 32767); };
    for (int y = top; y <= bottom; ++y)
        for (const Pixel* p = image.PixelAt(left, y); p <= image.PixelAt(right, y); ++p)
            ++counts[static_cast<size_t>(limited(p->r) + limited(p->g) + limited(p->b)) / 3];

    const int64_t pixels = int64_t{right - left + 1} * (bottom - top + 1);
    int64_t sum = counts[0];
    size_t value = 0;
    for (size_t i = 0; i < shares.size(); ++i) {
        const auto wanted = static_cast<int64_t>(shares[i] * static_cast<float>(pixels));
        while (sum < wanted && value + 1 < counts.size()) sum += counts[++value];
        percentiles[i] = static_cast<int16_t>(value);
    }
    return percentiles;
}

template std::vector<int16_t> CalcHist(const FPixmapTemplate<FPixelClass48RGB>&, const FRect&, std::span<const float>);
template std::vector<int16_t> CalcHist(const FPixmapTemplate<FPixelClass48SRGB>&, const FRect&, std::span<const float>);
