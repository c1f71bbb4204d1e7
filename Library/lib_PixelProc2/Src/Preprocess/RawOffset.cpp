#include "Library/lib_PixelProc2/Src/Preprocess/RawOffset.h"

#include <cmath>
#include <limits>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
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
    if (!matrix || matrix->GetDimSize(0) < kSamples<Raw> || matrix->GetDimSize(1) < static_cast<unsigned int>(cols) ||
        cols % 8 != 0)
        return {};
    std::vector<float> factors(static_cast<size_t>(cols) * kSamples<Raw>);
    for (int c = 0; c < kSamples<Raw>; ++c) {
        const float* gains = matrix->GetDataFLOAT32() + static_cast<size_t>(c) * matrix->GetDimSize(1);
        for (int i = 0; i < cols; ++i) {
            const size_t column = static_cast<size_t>(uiOrder[i % 8] - 1) * (cols / 8) + i / 8;
            float factor = (1 - gains[i]) / (1 + gains[i]);
            factors[column * kSamples<Raw> + c] = std::isfinite(factor) ? factor : 1;
        }
    }
    return factors;
}

// `factors` as gatherCGCFactor answers them.
template <class Raw>
void Convert(const FPixmapTemplate<Raw>& raw, FPixmapTemplate<FPixelClassFlt32RGB>& chroma,
             FPixmapTemplate<FPixelClassFlt32Mono>& blue, const RawScaling& scaling,
             const std::vector<float>& factors) {
    constexpr bool fineBlue = kSamples<Raw> == 6;
    constexpr float kNone = std::numeric_limits<float>::infinity();
    const float offset = static_cast<float>(scaling.offset), gain = scaling.gain;
    const FColorFloat32 digital(scaling.digitalISOGain);
    const float limit = scaling.limitsAllRawSamples ? 65535 : kNone;
    const float blueLimit = scaling.limitsAllRawSamples ? 65535
                            : fineBlue                  ? static_cast<float>(gain * kBlueSaturation)
                                                        : kNone;
    auto convert = [=](float sample, float digitalGain, float most) {
        float value = (sample - offset) * gain * digitalGain;
        return value > most ? most : value;
    };
    ForRowBands(static_cast<uint32_t>(chroma.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            auto in = reinterpret_cast<const float*>(raw.GetRowPtr(y));
            FPixelClassFlt32RGB* out = chroma.GetRowPtr(y);
            FPixelClassFlt32Mono* upper = blue.GetRowPtr(fineBlue ? 2 * y : y);
            FPixelClassFlt32Mono* lower = fineBlue ? blue.GetRowPtr(2 * y + 1) : upper;
            auto convertRow = [&](auto sampleAt) {
                for (int x = 0; x < chroma.GetCols(); ++x) {
                    auto sample = [&](int c) { return sampleAt(x * kSamples<Raw> + c); };
                    out[x].r = convert(sample(0), digital.r, limit);
                    out[x].g = convert(sample(1), digital.g, limit);
                    if constexpr (fineBlue) {
                        float b1 = sample(2), b2 = sample(3), b3 = sample(4), b4 = sample(5);
                        out[x].b = convert(0.25f * b1 + 0.25f * b2 + 0.25f * b3 + 0.25f * b4, digital.b, limit);
                        upper[2 * x] = convert(b1, digital.b, blueLimit);
                        upper[2 * x + 1] = convert(b2, digital.b, blueLimit);
                        lower[2 * x] = convert(b3, digital.b, blueLimit);
                        lower[2 * x + 1] = convert(b4, digital.b, blueLimit);
                    } else {
                        out[x].b = upper[x] = convert(sample(2), digital.b, limit);
                    }
                }
            };
            if (factors.empty())
                convertRow([=](int i) { return in[i]; });
            else
                convertRow([&, factor = factors.data()](int i) { return (in[i] - offset) * factor[i] + offset; });
        }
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
