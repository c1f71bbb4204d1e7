/*
 * Finds clipped pixels and writes them as masks, and has filters to widen or soften such masks, a
 * channel sort and a plain white balance. The functions keep no state and do not call one another,
 * but the two tests of green have their clip level in common. Masks go to images lent by the
 * caller, and pixels that a loop skips are not written there.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Earlier/SaturationMap.h"

#include <algorithm>
#include <functional>

#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/UsableGain.h"

using MonoMap = FPixmapTemplate<FPixelClassFlt32Mono>;
using Image = FPixmapTemplate<FPixelClassFlt32RGB>;

// A gain of 1.5 gives 19500, but one of 0.8 still gives 13000.
static float ClipLevel(float gain) { return std::max(13000.0f, 13000 * gain); }

void CreateSatMap(const MonoMap& map, const Image& image, const MonoMap& previous, const FColorFloat& gains,
                  float isoGain, int firstRow, int lastRow) {
    const float gain = UsableGain(FColorFloat32(gains)).g;
    for (int y = std::max(firstRow, 1); y <= std::min(lastRow, image.GetRows() - 1); ++y)
        for (int x = 1; x < image.GetCols() - 1; ++x) {
            // A gain of 1 or more stands on both sides and cancels out: what counts is whether
            // green * isoGain exceeds 13000.
            const bool clipped = image.PixelAt(x, y)->g * gain * isoGain > ClipLevel(gain);
            map.PixelAt(x, y)->Set(clipped || *previous.PixelAt(x, y) >= 1 ? 1.0f : 0.0f);
        }
}

float FindSaturation(const FColorFloat32& color, float factor) { return color.g > ClipLevel(factor) ? 1.0f : 0.0f; }

void GenerateSatMapHN(const FPixmapTemplate<FPixelClass8Mono>& map, const Image& image, float threshold) {
    auto clips = [&](int x, int y) {
        const FPixelClassFlt32RGB& pixel = *image.PixelAt(x, y);
        return std::max({pixel.r, pixel.g, pixel.b}) >= threshold;
    };
    for (int y = 0; y < map.GetRows(); ++y)
        for (int x = 0; x < map.GetCols(); ++x) {
            // 0 or 1, so the window is the pixel alone near the border and 3 x 3 further in.
            const int reach = x >= 2 && y >= 2 && x < map.GetCols() - 2 && y < map.GetRows() - 2;
            bool clipped = false;
            for (int row = y - reach; row <= y + reach; ++row)
                for (int col = x - reach; col <= x + reach; ++col) clipped |= clips(col, row);
            map.PixelAt(x, y)->Set(clipped);
        }
}

void Dilation(const MonoMap& out, const MonoMap& in) {
    for (int y = 1; y < in.GetRows() - 1; ++y)
        for (int x = 1; x < in.GetCols() - 1; ++x) {
            int neighbours = 0;
            // i runs through the 3 x 3 window row by row with 4 as its centre, so 5 is the pixel
            // to the right. Values other than exactly 1 do not count.
            for (int i = 0; i < 9; ++i) neighbours += i != 4 && *in.PixelAt(x - 1 + i % 3, y - 1 + i / 3) == 1;
            // If out were the same image as in, pixels set here would count as neighbours of later
            // ones.
            if (*in.PixelAt(x, y) == 1 || neighbours >= 5) out.PixelAt(x, y)->Set(1);
        }
}

void MonoAveragingFilter(const MonoMap& out, const MonoMap& in, int radius, int firstRow, int lastRow) {
    const auto count = static_cast<float>((2 * radius + 1) * (2 * radius + 1));
    for (int y = std::max(firstRow, radius); y <= std::min(lastRow, in.GetRows() - radius - 1); ++y)
        for (int x = radius; x < in.GetCols() - radius; ++x) {
            float sum = 0;
            for (int row = y - radius; row <= y + radius; ++row)
                for (int col = x - radius; col <= x + radius; ++col) sum += *in.PixelAt(col, row);
            // With radius 1, a lone 1 among zeros stays 1 and its neighbours become 1/9.
            out.PixelAt(x, y)->Set(std::max(in.PixelAt(x, y)->v, sum / count));
        }
}

// Afterwards r, g and b hold the largest, middle and smallest value, whatever colour they came
// from.
void SortRGBDescendZt7(FColorFloat32& color) {
    float channels[] = {color.r, color.g, color.b};
    std::ranges::sort(channels, std::greater());
    color = {channels[0], channels[1], channels[2]};
}

void NewNeutralizationKESTA(const Image& out, const Image& in, const FColorFloat& gains) {
    for (int y = 0; y < in.GetRows(); ++y)
        for (int x = 0; x < in.GetCols(); ++x)
            *out.PixelAt(x, y) = FColorFloat32(*in.PixelAt(x, y)) * FColorFloat32(gains);
}
