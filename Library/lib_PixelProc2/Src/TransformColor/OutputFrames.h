#pragma once

#include <algorithm>
#include <array>

#include "Library/lib_PixelProc2/Src/TransformColor/ProcessToOutput.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

// What the rendering of single and composed frames shares.
namespace FPixelProc2 {

// Neighbours in a row, channel by channel, so that vector lanes can take them. They stay in the nearest cache.
inline constexpr int kRunLength = 512;
struct PixelRun {
    alignas(64) int32_t channel[3][kRunLength];
};

// The channels of a pixel side by side, for arithmetic in lanes. What is stored is limited to 16 bits.
inline Int4 LoadPixel(const FPixelClass48RGB& pixel) {
    return reinterpret_cast<Int4>(_mm_cvtepu16_epi32(_mm_insert_epi16(_mm_loadu_si32(&pixel), pixel.b, 2)));
}
inline void StorePixel(FPixelClass48RGB& pixel, Int4 channels) {
    const __m128i samples = _mm_packus_epi32(reinterpret_cast<__m128i>(channels), __m128i());
    _mm_storeu_si32(&pixel, samples);
    pixel.b = static_cast<uint16_t>(_mm_extract_epi16(samples, 2));
}
inline Double4 ToDouble4(Int4 channels) { return __builtin_convertvector(channels, Double4); }
inline Double4 InLanes(const FColorFloat& color) { return Double4{color.r, color.g, color.b, 0}; }

// A colour matrix with 12 binary places. The result is limited to 16 bits.
struct FColorMatrixFix {
    int32_t m[9];

    explicit FColorMatrixFix(const FColorMatrix& matrix) {
        for (int i = 0; i < 9; ++i) m[i] = CutHalfUp(matrix.m[i] * 4096);
    }
    void Apply(PixelRun& run, int x) const {
        const int32_t r = run.channel[0][x], g = run.channel[1][x], b = run.channel[2][x];
        for (int c = 0; c < 3; ++c)
            run.channel[c][x] = std::clamp((m[3 * c] * r + m[3 * c + 1] * g + m[3 * c + 2] * b + 2048) >> 12, 0, 65535);
    }
    void ApplyToAll(PixelRun& run, int count) const {
        const FColorMatrixFix matrix = *this;  // in registers
        for (int x = 0; x < count; ++x) matrix.Apply(run, x);
    }
};

// Where single and composed frames differ.
class OutputFrames {
public:
    virtual ~OutputFrames() = default;
    // From the picture to the input of the tone table, by the colour adjustment and local contrast. Answers `lit`, or
    // the pixels themselves when there is nothing to do. Both may be the same.
    virtual const FPixelClass48RGB* Expose(const FPixelClass48RGB* pixels, const FPixelClass16SMono* retinex, int count,
                                           FPixelClass48RGB* lit) const = 0;
    // Saturation and colour space.
    virtual void Mix(PixelRun& run, int count) const = 0;
};

// How often each of the output's 256 levels comes up in a channel.
using LevelCounts = std::array<std::array<uint32_t, 256>, 3>;

// The heights of 128 bars, 0 to 128, for so many samples. The tallest bar reaches 128, unless the levels are spread
// very evenly or lie in very few places.
void scalingHist(const LevelCounts& levels, int64_t samples, uint8_t* bars);

// The whole transform; see ProcessToOutput.
void Render(const FPixmapTemplate<FPixelClass48RGB>& image, const FPixmapTemplate<FPixelClass16SMono>* retinex,
            const OutputTables& tables, const OutputFrames& frames, const OutputSettings& settings,
            const FPixmap& output, uint8_t* histogram);

}  // namespace FPixelProc2
