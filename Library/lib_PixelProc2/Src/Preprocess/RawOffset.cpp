/*
 * Turns each row of raw samples into a row of the chroma picture and one or two rows of the blue
 * plane. Both public functions end in Convert, which splits the rows among threads; they differ in
 * whether it gets column factors from gatherCGCFactor. Convert wraps the loading of samples in a
 * callable and passes it to ConvertFullRow or ConvertLowRow, chosen by the number of samples in a
 * raw pixel. The chroma picture's size rules the loops, so the raw frame and the blue plane must
 * be large enough for it.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/RawOffset.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

// Red, green, and one or four of blue.
template <class Raw>
constexpr int kSamples = sizeof(Raw) / sizeof(float);

// A factor for each sample of each column, or nothing when the calibration data has none for a frame so wide.
template <class Raw>
std::vector<float> gatherCGCFactor(const FCamdata& data, int cols) {
    // Eight channels read the sensor out, each a strip of columns. The gains come as they do: a column of every strip,
    // then the next one of every strip.
    static constexpr int uiOrder[8] = {1, 5, 2, 6, 3, 7, 4, 8};
    const FCamMatrix* matrix = data.FindMatrix("ColumnGains_HI", FCamMatrix::FLOAT32, 2, nullptr);
    // The matrix may be wider than the frame, but not narrower. The strips are equally wide, so
    // the width has to divide by 8.
    if (!matrix || matrix->GetDimSize(0) < kSamples<Raw> || matrix->GetDimSize(1) < static_cast<unsigned int>(cols) ||
        cols % 8 != 0)
        return {};
    std::vector<float> factors(static_cast<size_t>(cols) * kSamples<Raw>);
    for (int c = 0; c < kSamples<Raw>; ++c) {
        const float* gains = matrix->GetDataFLOAT32() + static_cast<size_t>(c) * matrix->GetDimSize(1);
        for (int i = 0; i < cols; ++i) {
            // For 80 columns, gain 9 has i % 8 = 1, hence strip 5, and i / 8 = 1: column 4 * 10 +
            // 1 = 41.
            const size_t column = static_cast<size_t>(uiOrder[i % 8] - 1) * (cols / 8) + i / 8;
            // A gain of 0.02 gives 0.98 / 1.02, about 0.961. A gain of -1 divides by zero, and the
            // factor 1 then leaves the column as it is.
            float factor = (1 - gains[i]) / (1 + gains[i]);
            factors[column * kSamples<Raw> + c] = std::isfinite(factor) ? factor : 1;
        }
    }
    return factors;
}

// Of samples side by side.
struct Scale {
    float offset, gain;
    Float4 digitalGains;
    float limit;

    Float4 operator()(Float4 samples) const {
        // Black goes first, then the gains. Only the top is limited; values below black stay
        // negative.
        const Float4 values = (samples - offset) * gain * digitalGains;
        return values > limit ? Float4{} + limit : values;
    }
};

// Where a row of raw pixels goes.
struct Target {
    FPixelClassFlt32RGB* chroma;
    float *upper, *lower;  // rows of the blue plane

    bool IsAligned() const {
        // _mm_stream_ps needs addresses that divide by 16. Four pixels advance chroma by 48 bytes
        // and each blue row by 32, so a row that starts aligned stays so.
        return ((reinterpret_cast<uintptr_t>(chroma) | reinterpret_cast<uintptr_t>(upper) |
                 reinterpret_cast<uintptr_t>(lower)) &
                15) == 0;
    }
};

// Of pixels with four samples of blue. `samplesAt(i)` answers four of the row's samples, from number i on.
template <class SamplesAt>
void ConvertFullRow(const SamplesAt& samplesAt, Scale color, Scale blue, int cols, Target to) {
    auto colorsOf = [=](int x) {
        // A pixel is red, green, then four of blue. Lanes 2 and 3 of the load at 6 * x hold the
        // first two blues; lane 2 gives way to the mean, and lane 3 is ignored.
        const Float4 quarters = 0.25f * samplesAt(6 * x + 2);
        Float4 colors = samplesAt(6 * x);
        colors[2] = quarters[0] + quarters[1] + quarters[2] + quarters[3];
        return color(colors);
    };
    auto bluesOf = [=](int x) { return blue(samplesAt(6 * x + 2)); };
    int x = 0;
    // Other cores' caches still hold what was there before. Stores that go past them take half the time.
    for (; to.IsAligned() && x + 4 <= cols; x += 4) {
        for (int i : {x, x + 2}) {
            const Float4 a = bluesOf(i), b = bluesOf(i + 1);
            _mm_stream_ps(to.upper + 2 * i, __builtin_shufflevector(a, b, 0, 1, 4, 5));
            _mm_stream_ps(to.lower + 2 * i, __builtin_shufflevector(a, b, 2, 3, 6, 7));
        }
        const Float4 a = colorsOf(x), b = colorsOf(x + 1), c = colorsOf(x + 2), d = colorsOf(x + 3);
        float* chroma = &to.chroma[x].r;
        // The twelve floats of four pixels fill three vectors without a gap: a0 a1 a2 b0, b1 b2 c0
        // c1, c2 d0 d1 d2.
        _mm_stream_ps(chroma, __builtin_shufflevector(a, b, 0, 1, 2, 4));
        _mm_stream_ps(chroma + 4, __builtin_shufflevector(b, c, 1, 2, 4, 5));
        _mm_stream_ps(chroma + 8, __builtin_shufflevector(c, d, 2, 4, 5, 6));
    }
    // Takes the last one to three pixels, or the whole row when it is not aligned.
    for (; x < cols; ++x) {
        const Float4 colors = colorsOf(x), blues = bluesOf(x);
        to.chroma[x] = FColorFloat32(colors[0], colors[1], colors[2]);
        to.upper[2 * x] = blues[0], to.upper[2 * x + 1] = blues[1];
        to.lower[2 * x] = blues[2], to.lower[2 * x + 1] = blues[3];
    }
}

// Of pixels with one. Only three samples count here.
template <class SamplesAt>
void ConvertLowRow(const SamplesAt& samplesAt, Scale color, int cols, Target to) {
    for (int x = 0; x < cols; ++x) {
        const Float4 colors = color(samplesAt(3 * x));
        to.chroma[x] = FColorFloat32(colors[0], colors[1], colors[2]);
        // The single blue is the chroma's blue, so the colour limit holds for it too.
        to.upper[x] = colors[2];
    }
}

// `factors` as gatherCGCFactor answers them.
template <class Raw>
void Convert(const FPixmapTemplate<Raw>& raw, FPixmapTemplate<FPixelClassFlt32RGB>& chroma,
             FPixmapTemplate<FPixelClassFlt32Mono>& blue, const RawScaling& scaling,
             const std::vector<float>& factors) {
    constexpr int kLines = kSamples<Raw> == 6 ? 2 : 1;  // of blue
    const float offset = static_cast<float>(scaling.offset);
    const FColorFloat32 digital(scaling.digitalISOGain);
    const float limit = scaling.limitsAllRawSamples ? 65535 : std::numeric_limits<float>::infinity();
    // With gain 2 this is 28600. It leaves out the digital gain, so a digital gain above 1 cannot
    // lift a blue sample beyond it.
    const float blueLimit = scaling.limitsAllRawSamples ? limit : static_cast<float>(scaling.gain * kBlueSaturation);
    const Scale colorScale = {offset, scaling.gain, {digital.r, digital.g, digital.b}, limit};
    const Scale blueScale = {offset, scaling.gain, Float4{} + digital.b, blueLimit};
    auto load = [](const float* samples) {
        // Three samples are picked one by one, since a load of four would run past the last pixel
        // of the row.
        return kSamples<Raw> == 6 ? LoadFloat4(samples) : Float4{samples[0], samples[1], samples[2]};
    };
    ForRowBands(static_cast<uint32_t>(chroma.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            auto in = reinterpret_cast<const float*>(raw.GetRowPtr(y));
            const Target to = {chroma.GetRowPtr(y), &blue.GetRowPtr(kLines * y)->v,
                               &blue.GetRowPtr(kLines * y + kLines - 1)->v};
            auto convert = [&](const auto& samplesAt) {
                if constexpr (kSamples<Raw> == 6)
                    ConvertFullRow(samplesAt, colorScale, blueScale, chroma.GetCols(), to);
                else
                    ConvertLowRow(samplesAt, colorScale, chroma.GetCols(), to);
            };
            if (factors.empty())
                convert([=](int i) { return load(in + i); });
            else
                convert([=, factor = factors.data()](int i) {
                    // The factor must act on the distance from black. Black is added again because
                    // Scale takes it off: with 100 for black and a factor of 0.96, 1100 becomes
                    // 1060.
                    return (load(in + i) - offset) * load(factor + i) + offset;
                });
        }
        _mm_sfence();  // then others see it
    });
}

}  // namespace

template <class Raw>
void removeOffset(const FPixmapTemplate<Raw>& raw, FPixmapTemplate<FPixelClassFlt32RGB>& chroma,
                  FPixmapTemplate<FPixelClassFlt32Mono>& blue, const RawScaling& scaling) {
    Convert(raw, chroma, blue, scaling, {});
}

template <class Raw>
void applyCGCAndRemoveOffset(const FPixmapTemplate<Raw>& raw, FPixmapTemplate<FPixelClassFlt32RGB>& chroma,
                             FPixmapTemplate<FPixelClassFlt32Mono>& blue, const FCamdata& data,
                             const RawScaling& scaling) {
    std::vector<float> factors = gatherCGCFactor<Raw>(data, chroma.GetCols());
    // The work goes on all the same: Convert takes an empty vector as no factors.
    if (factors.empty()) FDebugPrintf("ApplyCGC(): Data not found in Camfile\n");
    Convert(raw, chroma, blue, scaling, factors);
}

#define INSTANTIATE(Raw)                                                                                      \
    template void removeOffset(const FPixmapTemplate<Raw>&, FPixmapTemplate<FPixelClassFlt32RGB>&,            \
                               FPixmapTemplate<FPixelClassFlt32Mono>&, const RawScaling&);                    \
    template void applyCGCAndRemoveOffset(const FPixmapTemplate<Raw>&, FPixmapTemplate<FPixelClassFlt32RGB>&, \
                                          FPixmapTemplate<FPixelClassFlt32Mono>&, const FCamdata&, const RawScaling&)
INSTANTIATE(FPixelClass32RGBBBB);
INSTANTIATE(FPixelClassFlt32RGB);
