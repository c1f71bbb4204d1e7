#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/ClippedHighlights.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

using Image = FPixmapTemplate<FPixelClassFlt32RGB>;

namespace {

constexpr int kColStep = 16, kRowStep = 4;     // between highlight pixels
constexpr int kColReach = 64, kRowReach = 16;  // how far a pixel looks for them
constexpr float kClipStart = 11000, kClipRange = 3000;

float ClipRamp(float level) { return std::clamp((level - kClipStart) / kClipRange, 0.0f, 1.0f); }

float BalancedMaximum(const FColorFloat32& c, const FColorFloat32& gain) {
    return std::max({gain.r * c.r, gain.g * c.g, gain.b * c.b});
}

// The colour taken towards grey of this white-balanced level.
FColorFloat32 TowardsGrey(const FColorFloat32& c, float level, float weight, const FColorFloat32& gain) {
    return {c.r * (1 - weight) + level * weight / gain.r, c.g * (1 - weight) + level * weight / gain.g,
            c.b * (1 - weight) + level * weight / gain.b};
}

// How unlike a pixel's channel and that of a highlight pixel are. Clipped ones may well be brighter than they seem.
Float8 Distance(Float8 pixel, Float8 ramp, float highlight) {
    const Float8 difference = highlight - pixel;
    const Float8 cost = pixel < highlight ? AllFloat8(1e-10f) : AllFloat8(0.01f);
    return (cost * ramp + (1 - ramp) * 0.000001f) * (difference * difference);
}

// Means of the highlight pixels around each of `count` pixels, at most eight, that begin at a multiple of 8: all of
// them see the same ones. `weigh` tells how much one counts, by its distance (a power of e) and what it is unlike in
// each channel.
template <class Weigh>
void Estimate(const Image& image, int x, int y, int count, const Image& highlightPixels, int cols, int rows,
              const Weigh& weigh, FPixelClassFlt32RGB* means) {
    float samples[3][8] = {};
    for (int i = 0; i < count; ++i) {
        const FPixelClassFlt32RGB& pixel = *image.PixelAt(x + i, y);
        samples[0][i] = pixel.r, samples[1][i] = pixel.g, samples[2][i] = pixel.b;
    }
    Float8 pixels[3], ramps[3], sums[3] = {}, weights = {};
    for (int c = 0; c < 3; ++c) {
        pixels[c] = LoadFloat8(samples[c]);
        ramps[c] = Max8(Min8((pixels[c] - kClipStart) / kClipRange, AllFloat8(1)), AllFloat8(0));
    }

    const int left = x < kColReach ? 0 : (x - kColReach) / kColStep, right = std::min(cols, (x + kColReach) / kColStep);
    const int top = y < kRowReach ? 0 : (y - kRowReach) / kRowStep, bottom = std::min(rows, (y + kRowReach) / kRowStep);
    const Int8 columns = Int8{0, 1, 2, 3, 4, 5, 6, 7} + x;
    for (int i = top; i < bottom; ++i)
        for (int j = left; j < right; ++j) {
            const FPixelClassFlt32RGB& highlight = *highlightPixels.PixelAt(j, i);
            const Float8 unlike[3] = {Distance(pixels[0], ramps[0], highlight.r),
                                      Distance(pixels[1], ramps[1], highlight.g),
                                      Distance(pixels[2], ramps[2], highlight.b)};
            const Int8 dx = j * kColStep - columns;
            const int dy = i * kRowStep - y;
            const Float8 weight = weigh(-0.0015f * ToFloat8(dx * dx + dy * dy), unlike);
            weights += weight;
            sums[0] += weight * highlight.r, sums[1] += weight * highlight.g, sums[2] += weight * highlight.b;
        }
    for (Float8& sum : sums) sum /= Max8(weights, AllFloat8(1e-21f));
    for (int i = 0; i < count; ++i) means[i] = FColorFloat32(sums[0][i], sums[1][i], sums[2][i]);
}

// Where all around a pixel is much brighter than its highlight pixels, they missed the light: what was rebuilt before
// tells more.
FColorFloat32 Rebuilt(const Image& image, int x, int y, const FColorFloat32& mean, const FColorFloat32& gain) {
    FColorFloat32 least = *image.PixelAt(x, y);
    for (int i = y - 1; i <= y + 1; ++i)
        for (int j = x - 1; j <= x + 1; ++j) {
            const FPixelClassFlt32RGB& p = *image.PixelAt(j, i);
            least = {std::min(least.r, p.r), std::min(least.g, p.g), std::min(least.b, p.b)};
        }
    if (!(least.r > mean.r && least.g > mean.g && least.b > mean.b) ||
        !(0.5f * BalancedMaximum(least, gain) > BalancedMaximum(mean, gain))) {
        return mean;
    }
    FColorFloat32 best = *image.PixelAt(x - 1, y - 1);
    for (const FPixelClassFlt32RGB* near :
         {image.PixelAt(x, y - 1), image.PixelAt(x + 1, y - 1), image.PixelAt(x - 1, y)}) {
        if (BalancedMaximum(*near, gain) > BalancedMaximum(best, gain)) best = *near;
    }
    const FColorFloat32 own = *image.PixelAt(x, y);
    const float level = BalancedMaximum(own, gain);
    return level <= BalancedMaximum(best, gain) ? best : TowardsGrey(own, level, ClipRamp(level), gain);
}

float Brightest(const FPixelClassFlt32RGB& p) { return std::max({p.r, p.g, p.b}); }

}  // namespace

void OECVer3(Image& image, Image& highlightPixels, const FColorFloat32& wbGain, const FRect& area, MEM_INFO& memory) {
    // As many as the picture has.
    const int cols = std::min(highlightPixels.GetCols(), (image.GetCols() - 1) / kColStep);
    const int rows = std::min(highlightPixels.GetRows(), (image.GetRows() - 1) / kRowStep);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) {
            FPixelClassFlt32RGB& pixel = *highlightPixels.PixelAt(x, y);
            const float level = BalancedMaximum(pixel, wbGain);
            pixel = TowardsGrey(pixel, level, std::clamp((level - 44000) / 12000, 0.0f, 1.0f), wbGain);
        }

    // The means need the picture as it is now; then each pixel looks at those mended before it.
    const int left = std::max(area.GetLeft(), 1), right = std::min(area.GetRight(), image.GetCols() - 1);
    const int top = std::max(area.GetTop(), 1), bottom = std::min(area.GetBottom(), image.GetRows() - 1);
    if (left >= right || top >= bottom) return;
    Scratch scratch(memory);
    auto means = scratch.CarveMap<FPixelClassFlt32RGB>(image.GetCols(), image.GetRows(),
                                                       "OECVer3(): Insufficient memory supplied\n");
    struct Span {
        int first = 0, end = 0;
    };
    std::vector<Span> clipped(static_cast<size_t>(image.GetRows()));  // where a row has clipped pixels
    ForRowBands(static_cast<uint32_t>(bottom - top), NumSysCores(), [&](int firstRow, int lastRow) {
        for (int y = top + firstRow; y <= top + lastRow; ++y)
            for (int x = left & ~7; x < right; x += 8) {
                const FPixelClassFlt32RGB* from = image.PixelAt(x, y);
                const int count = std::min(8, right - x);
                if (std::none_of(from, from + count, [](const auto& p) { return Brightest(p) > kClipStart; })) continue;
                Estimate(
                    image, x, y, count, highlightPixels, cols, rows,
                    [](Float8 distance, const Float8(&unlike)[3]) {
                        const Float8 most = Max8(Max8(unlike[0], unlike[1]), unlike[2]);
                        return Exp8(distance + Max8(-most, AllFloat8(-25.3284f)));
                    },
                    means.PixelAt(x, y));
                Span& span = clipped[static_cast<size_t>(y)];
                if (span.end == 0) span.first = std::max(x, left);
                span.end = x + count;
            }
    });
    for (int y = top; y < bottom; ++y)
        for (int x = clipped[static_cast<size_t>(y)].first; x < clipped[static_cast<size_t>(y)].end; ++x) {
            FPixelClassFlt32RGB& pixel = *image.PixelAt(x, y);
            const float a = std::min((Brightest(pixel) - kClipStart) / kClipRange, 1.0f);
            if (!(a > 0)) continue;
            const FColorFloat32 to = Rebuilt(image, x, y, *means.PixelAt(x, y), wbGain);
            auto blend = [a](float from, float into) { return std::clamp(from * (1 - a) + into * a, 0.0f, 65535.0f); };
            pixel = FColorFloat32(blend(pixel.r, to.r), blend(pixel.g, to.g), blend(pixel.b, to.b));
        }
}

void ResizeBilateral2(Image& target, const Image& image, const Image& highlightPixels) {
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y)
            for (int x = 0; x < image.GetCols(); x += 8)
                Estimate(
                    image, x, y, std::min(8, image.GetCols() - x), highlightPixels, highlightPixels.GetCols(),
                    highlightPixels.GetRows(),
                    [](Float8 distance, const Float8(&unlike)[3]) {
                        const Float8 like = Exp8(-unlike[0]) + Exp8(-unlike[1]) + Exp8(-unlike[2]);
                        return Exp8(distance) * Max8(like, AllFloat8(1e-11f));
                    },
                    target.PixelAt(x, y));
    });
}

void ResizeBilateral(Image& target, const Image& image, const Image& highlightPixels, float similarity,
                     const FColorMatrix& kernel) {
    const int cols = image.GetCols(), rows = image.GetRows();
    auto mean = [&](int x, int y) {
        const FPixelClassFlt32RGB& p = *image.PixelAt(std::min(x, cols - 1), std::min(y, rows - 1));
        return (p.r + p.g + p.b) / 3;
    };
    // Where highlight pixels lie the kernel is applied.
    auto sample = [&](int x, int y) {
        if (x % kColStep != 0 || y % kRowStep != 0) return mean(x, y);
        double sum = 0;
        for (int i = 0; i < 9; ++i) sum += kernel.m[i] * mean(x - 1 + i % 3, y - 1 + i / 3);
        return static_cast<float>(sum);
    };
    constexpr int kWindow = 8;  // highlight pixels below each other; two side by side
    for (int i = 1; i + kWindow - 1 <= highlightPixels.GetRows(); ++i)
        for (int j = 1; j < highlightPixels.GetCols(); ++j) {
            float references[2 * kWindow];
            for (int k = 0; k < 2 * kWindow; ++k)
                references[k] = sample(kColStep * (j + k % 2), kRowStep * (i + k / 2));
            for (int y = kRowStep * (i + 3); y < std::min(kRowStep * (i + 4), rows); ++y)
                for (int x = kColStep * j; x < std::min(kColStep * (j + 1), cols); ++x) {
                    const float own = sample(x, y);
                    FColorFloat32 sum;
                    float weights = 0;
                    for (int k = 0; k < 2 * kWindow; ++k) {
                        const float difference = own - references[k];
                        const float weight = std::max(1e-12f, Exp(-similarity * (difference * difference)));
                        const FPixelClassFlt32RGB& q = *highlightPixels.PixelAt(j - 1 + k % 2, i - 1 + k / 2);
                        sum += FColorFloat32(q.r * weight, q.g * weight, q.b * weight);
                        weights += weight;
                    }
                    *target.PixelAt(x, y) = sum / FColorFloat32(weights);
                }
        }
}

void HLPsRestoCorr(Image& image, const Image& weights, const Image& highlightColors,
                   FPixmapTemplate<FPixelClassFlt32Mono>& blueWeights) {
    auto finite = [](float v) { return std::isfinite(v) ? v : 0; };
    for (int y = 0; y < image.GetRows(); ++y)
        for (int x = 0; x < image.GetCols(); ++x) {
            FPixelClassFlt32RGB& p = *image.PixelAt(x, y);
            const FPixelClassFlt32RGB &weight = *weights.PixelAt(x, y), &h = *highlightColors.PixelAt(x, y);
            const float redWeight = p.r / p.g < h.r / h.g ? weight.r : 0,
                        blueWeight = p.b / p.g < h.b / h.g ? weight.b : 0;
            const float red = (1 - redWeight) * p.r + std::max(p.r, (h.r / (h.g + 1) * p.g + p.r) * 0.5f) * redWeight;
            const float blue = (1 - blueWeight) * p.b + std::max(p.b, h.b / (h.g + 1) * p.g) * blueWeight;
            const float green = (1 - weight.g) * p.g + std::max(p.g, (red + blue) / 2) * weight.g;
            p = FColorFloat32(finite(red), finite(green), finite(blue));
            *blueWeights.PixelAt(x, y) = blueWeight;
        }
}
