/*
 * Estimates the black that remains in a picture by averaging its darkest pixels. One template does
 * this in two passes over the same sparse grid: the first builds a histogram of brightness around
 * the known offset and finds where the dark share ends, the second averages the colours up to that
 * limit. The public functions differ in the rule they pass.
 */
#include "Library/lib_PixelProc2/Src/TransformColor/Earlier/BlackOffset.h"

#include <algorithm>
#include <type_traits>
#include <vector>

namespace FPixelProc2 {

namespace {

struct Rule {
    double share;  // of the pixels that may be darker than black
    bool fullBlue;
    int damping;  // pixels of level 0 that join the mean
};

template <class Pixel>
FColorFloat Estimate(const FPixmapTemplate<Pixel>& image, const FColorFloat& level, const FColorInt& offset,
                     const Rule& rule) {
    using Value = std::conditional_t<std::is_integral_v<typename Pixel::Sample>, int, float>;
    const int cols = image.GetCols(), rows = image.GetRows();
    // The share is of the samples on the grid, one pixel in 16 inside the margins: 4000 by 3000
    // pixels at 0.005 need 3600 * 2700 * 0.005 / 16, cut to 3037.
    const int needed = static_cast<int>((cols - cols / 10) * ((rows - rows / 10) * rule.share) * 0.0625);
    const double noise = level.r + level.g + level.b * (rule.fullBlue ? 1 : 0.5);
    const int range = static_cast<int>(std::clamp(5 * noise, 0.0, 200.0));  // on both sides of the offset
    if (needed <= 9 || range < 1) return {};

    // Calls `use` with the brightness above the offset, and with what each channel has above it.
    auto forSamples = [&](auto use) {
        for (int y = rows / 20; y < rows - rows / 20; y += 4) {
            const Pixel* row = image.GetRowPtr(y);
            for (int x = cols / 20; x < cols - cols / 20; x += 4) {
                const Value r = row[x].r - static_cast<Value>(offset.r), g = row[x].g - static_cast<Value>(offset.g),
                            b = row[x].b - static_cast<Value>(offset.b);
                Value blue = b;
                if constexpr (std::is_integral_v<Value>) {
                    blue >>= 1;
                } else if (!rule.fullBlue) {
                    blue *= 0.5f;
                }
                use(r + g + blue, FColorFloat(r, g, b));
            }
        }
    };
    std::vector<int> histogram(static_cast<size_t>(2 * range - 1));
    forSamples([&](Value brightness, const FColorFloat&) {
        // Bin 0 stands for a brightness of 1 - range and bin range - 1 for the offset itself; what
        // lies farther out is not counted.
        const Value bin = brightness + static_cast<Value>(range - 1);
        if (bin >= 0 && bin < static_cast<Value>(histogram.size())) ++histogram[static_cast<size_t>(bin)];
    });
    int last = static_cast<int>(histogram.size()) - 1, darkest = 0;
    if (rule.fullBlue) last = std::min(last, static_cast<int>(range + noise - 1));
    // Finds the last bin up to which the running sum stays below the needed count, or 0 if the
    // first two bins already reach it.
    for (int bin = 1, sum = histogram[0]; bin <= last && (sum += histogram[static_cast<size_t>(bin)]) < needed; ++bin) {
        darkest = bin;
    }

    // That bin's brightness plus the whole noise: noise 10, range 50 and bin 45 give 10 + 1 - 50 +
    // 45 = 6.
    const Value brightest = static_cast<Value>(static_cast<int>(noise) + 1 - range + darkest);
    FColorFloat sum;
    int count = 0;
    forSamples([&](Value brightness, const FColorFloat& color) {
        if (brightness <= static_cast<Value>(-range) || brightness > brightest) return;
        sum += color;
        ++count;
    });
    // Damping acts like extra pixels of 0: with 200 of them, 300 samples averaging 10 give 6.
    return count > 200 ? sum / (count + rule.damping) : FColorFloat();
}

}  // namespace

FColorFloat EstimateBlackOffsetF(const FPixmapTemplate<FPixelClass48SRGB>& image, const FColorFloat& level,
                                 const FColorInt& offset) {
    return Estimate(image, level, offset, {0.005, false, 200});
}

FColorFloat EstimateBlackOffsetF(const FPixmapTemplate<FPixelClassFlt32RGB>& image, const FColorFloat& level,
                                 const FColorInt& offset, bool fullBlue) {
    return Estimate(image, level, offset, {0.01, fullBlue, fullBlue ? 0 : 400});
}

FColorInt EstimateBlackOffset(const FPixmapTemplate<FPixelClass48SRGB>& image, const FColorFloat& level,
                              const FColorInt& offset) {
    const FColorFloat black = EstimateBlackOffsetF(image, level, offset);
    return {static_cast<int>(black.r), static_cast<int>(black.g), static_cast<int>(black.b)};
}

}  // namespace FPixelProc2
