/*
 * Small steps for masks of clipped pixels: making them from levels, hard or with a ramp, turning
 * the marked pixels grey, and widening or narrowing marks in tiles of three by three. The rest are
 * helpers for sorting, interpolating and unpacking bits. Hard masks hold exactly 0 or 1, on which
 * the later steps rely when they add channels up or compare them with 1.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/HighlightMasks.h"

#include <algorithm>
#include <compare>

#include "Library/lib_PixelProc2/Src/Filters/Median.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/BloomingCorrection.h"

using Image = FPixmapTemplate<FPixelClassFlt32RGB>;

// Hands over the pixel itself, not a copy, so `work` can change the picture although it is const
// here.
template <class Work>
static void ForPixels(const Image& image, const Work& work) {
    for (int y = 0; y < image.GetRows(); ++y)
        for (int x = 0; x < image.GetCols(); ++x) work(x, y, *image.PixelAt(x, y));
}

// A channel exactly at its level counts as clipped.
FColorFloat32 MakeMaskForNorPix(const FColorFloat32& color, const FColorFloat32& level) {
    return FColorFloat32(color.r >= level.r, color.g >= level.g, color.b >= level.b);
}

FColorUInt16 MakeMaskForNorPixInt16(const FColorFloat32& color, const FColorFloat32& level) {
    return {color.r >= level.r, color.g >= level.g, color.b >= level.b};
}

// Rises from 0 at the level to 1 at the level plus `range`, which must be above 0: colour 12000,
// level 11000 and range 4000 give 0.25.
FColorFloat32 MakeMaskForNorPix2(const FColorFloat32& color, const FColorFloat32& level, float range) {
    const FColorFloat32 above = (color - level) / FColorFloat32(range);
    return {std::clamp(above.r, 0.0f, 1.0f), std::clamp(above.g, 0.0f, 1.0f), std::clamp(above.b, 0.0f, 1.0f)};
}

void MakeMaskForBlooming(const Image& image, Image& mask, const FColorFloat32& level) {
    ForPixels(image, [&](int x, int y, const auto& pixel) { *mask.PixelAt(x, y) = MakeMaskForNorPix(pixel, level); });
}

void MakeMaskForBlooming(Image& image, FPixmapTemplate<FPixelClass48RGB>& mask, const FColorFloat32& level) {
    // Levels of 9000, 10000 and 12000 give a grey of 10000.
    const float grey = Median3(level.r, level.g, level.b);
    ForPixels(image, [&](int x, int y, FPixelClassFlt32RGB& pixel) {
        const auto [r, g, b] = MakeMaskForNorPixInt16(pixel, level);
        *mask.PixelAt(x, y) = FColorInt(r, g, b);
        // Comes after the mask is taken, which therefore tells what clipped before the pixel
        // became grey. Pixels with all three channels clipped change, too.
        if (r + g + b >= 2) pixel = grey;
    });
}

template <class Mask, class Map>
void MakeSatMapMin(const Image& image, const FPixmapTemplate<Mask>& clips, FPixmapTemplate<Map>& anyClips,
                   FPixmapTemplate<Map>& dark, float level, const FColorMatrix& matrix) {
    ForPixels(image, [&](int x, int y, const auto& pixel) {
        const Mask& clip = *clips.PixelAt(x, y);
        *anyClips.PixelAt(x, y) = clip.r + clip.g + clip.b >= 1;
        *dark.PixelAt(x, y) = IsDark(pixel, matrix, level);
    });
}
// The template is defined only in this source file, so other files can link just the kinds of maps
// named here.
template void MakeSatMapMin(const Image&, const Image&, FPixmapTemplate<FPixelClassFlt32Mono>&,
                            FPixmapTemplate<FPixelClassFlt32Mono>&, float, const FColorMatrix&);
template void MakeSatMapMin(const Image&, const FPixmapTemplate<FPixelClass48RGB>&, FPixmapTemplate<FPixelClass16Mono>&,
                            FPixmapTemplate<FPixelClass16Mono>&, float, const FColorMatrix&);

void MakeMaskForBloomingMono(const Image& image, FPixmapTemplate<FPixelClassFlt32Mono>& mask,
                             const FColorFloat32& level) {
    ForPixels(image, [&](int x, int y, const auto& pixel) { *mask.PixelAt(x, y) = pixel.g >= level.g; });
}

void MakeIMGUsingMask(Image& image, const Image& mask) {
    // The mask sets the range of the loop, so the picture must be at least as large.
    ForPixels(mask, [&](int x, int y, const FPixelClassFlt32RGB& m) {
        FPixelClassFlt32RGB& p = *image.PixelAt(x, y);
        // The grey comes from the pixel's own channels, not from a level: 16000, 14000 and 15000
        // become 15000.
        if (m.r == 1 && m.g == 1 && m.b == 1) p = Median3(p.r, p.g, p.b);
    });
}

template <class T>
MaskTile<T> ImgDilateErode(const MaskTile<T>& tile, Morphology mode) {
    MaskTile<T> result;
    for (int i = 0; i < 9; ++i) {
        // These starting values suit masks between 0 and 1; eroding larger values would answer 1.
        T any = 0, all = 1;
        for (int k = 0; k < 9; ++k) {
            // Looks only at neighbours inside the tile: the centre sees all nine values, a corner
            // four.
            if (std::abs(i % 3 - k % 3) > 1 || std::abs(i / 3 - k / 3) > 1) continue;
            any = std::max(any, tile[k]);
            all = std::min(all, tile[k]);
        }
        result[i] = mode == Morphology::Dilate ? any : all;
    }
    return result;
}

template MaskTile<float> ImgDilateErode(const MaskTile<float>&, Morphology);
template MaskTile<uint16_t> ImgDilateErode(const MaskTile<uint16_t>&, Morphology);

// Not-a-number has a place in this order, too.
static void Sort(std::array<float, 9>& values) {
    std::ranges::sort(values, [](float a, float b) { return std::strong_order(a, b) < 0; });
}
// The caller's array is left sorted.
float Median3by3(std::array<float, 9>& values) {
    Sort(values);
    return values[4];
}
float Max3by3(std::array<float, 9>& values) {
    Sort(values);
    // A positive not-a-number sorts above infinity and so becomes the answer.
    return values[8];
}

// The positions must differ, or this divides by zero. Beyond them the line goes on: from 10 to 20,
// x = 15 gives the middle and x = 25 overshoots by half.
FColorFloat32 LinearInterpo(int x, const LinearMatrix& a, const LinearMatrix& b) {
    const auto way = FColorFloat32(static_cast<float>(x - a.position));
    return (b.color - a.color) * way / FColorFloat32(static_cast<float>(b.position - a.position)) + a.color;
}

// The highest bit comes first: 0xA0 becomes 1, 0, 1 and five zeros. `pixels` needs room for eight
// values per byte.
void DecodeSaturationMap(std::span<const uint8_t> bits, uint8_t* pixels) {
    for (uint8_t byte : bits)
        for (int bit = 7; bit >= 0; --bit) *pixels++ = byte >> bit & 1;
}
