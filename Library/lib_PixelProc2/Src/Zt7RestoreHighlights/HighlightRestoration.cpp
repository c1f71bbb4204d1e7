/*
 * Limits a picture to the sensor's range, repairs what clips and returns it without white balance.
 * LimitAndBalance applies the balance and writes the clip map. Range extension and the blooming
 * steps then work on balanced colours, until NewNeutralizationKESTA_Pre divides the balance out
 * again. Where highlight pixels are used, OECVer3 runs last, on the unbalanced picture. Each step
 * relies on the state that the one before it leaves, so their order is fixed.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightRestoration.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "Library/lib_PixelProc2/Src/CorrectionProcess/HighlightPixelGrid.h"
#include "Library/lib_PixelProc2/Src/Filters/Median.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/BloomingCorrection.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/ClippedHighlights.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/DynamicRangeExtension.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelGains.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/UsableGain.h"

using Image = FPixmapTemplate<FPixelClassFlt32RGB>;
using ClipMap = FPixmapTemplate<FPixelClass8Mono>;

namespace {

// Where the sensor's channels end, before white balance.
struct Levels {
    bool extended;  // a digital gain leaves room above the sensor's limit
    FColorFloat32 limit;
    float nearGreenLimit;

    // The usual limits shrink with the ISO gain: at 2 they are 7000, and 6500 for nearly clipped
    // green. The higher, fixed ones need both a digital gain above 1 and an ISO gain of exactly 1;
    // an extended capture at another ISO gain gets the divided limits. The ISO gain must not be 0.
    explicit Levels(const stNewhighlightData& capture) {
        const FColorFloat32& gain = capture.digitalISOGain;
        extended = gain.r > 1 || gain.g > 1 || gain.b > 1;
        if (extended && capture.isoGain == 1) {
            limit = {22000, 24000, 14000};
            nearGreenLimit = 24000;
        } else {
            limit = FColorFloat32(14000 / capture.isoGain);
            nearGreenLimit = 13000 / capture.isoGain;
        }
    }
};

// Eight pixels side by side are three vectors, whose lanes repeat red, green and blue.
struct EightColors {
    // Eight pixels are 24 floats in a row, so the second vector begins with a blue sample and the
    // third with a green one.
    Float8 v[3];
    explicit EightColors(const FColorFloat32& c)
        : v{{c.r, c.g, c.b, c.r, c.g, c.b, c.r, c.g},
            {c.b, c.r, c.g, c.b, c.r, c.g, c.b, c.r},
            {c.g, c.b, c.r, c.g, c.b, c.r, c.g, c.b}} {}
};

// Levels stop at the limit, white balance is applied, and the clip map written. A pixel of which `greyFrom` channels
// clip becomes grey. A level that is no number becomes 0.
void LimitAndBalance(Image& image, const Levels& levels, const FColorFloat32& gain, int greyFrom, ClipMap& clipMap) {
    const FColorFloat32 limit = levels.limit, clip = limit * gain;
    // Grey is the middle one of the balanced limits: for 28000, 14000 and 21000 it is 21000.
    const float nearGreenClip = levels.nearGreenLimit * gain.g, grey = Median3(clip.r, clip.g, clip.b);
    // Without the test, std::min would return the limit for a level that is no number, and the
    // pixel would count as clipped. Negative levels pass.
    auto limited = [](float level, float most) { return std::isnan(level) ? 0 : std::min(most, level); };
    auto one = [&](FPixelClassFlt32RGB& pixel) {
        const bool greenClips = pixel.g >= nearGreenClip;
        pixel = FColorFloat32(limited(pixel.r, limit.r), limited(pixel.g, limit.g), limited(pixel.b, limit.b)) * gain;
        // A level stopped at its limit and multiplied by the gain equals `clip`, which is why >=
        // finds it. At most 3 channels can clip, so a `greyFrom` of 4 turns greying off.
        const int clipped = (pixel.r >= clip.r) + (pixel.g >= clip.g) + (pixel.b >= clip.b);
        const bool isGrey = clipped >= greyFrom;
        if (isGrey) pixel = grey;
        return static_cast<uint8_t>((greenClips ? kGreenClips : 0) | (clipped ? kClips : 0) |
                                    (clipped && !isGrey ? kFalseColor : 0));
    };
    // Below this nothing clips.
    const EightColors gains(gain), low(FColorFloat32(limit.r, std::min(limit.g, nearGreenClip), limit.b) * 0.999);
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            FPixelClassFlt32RGB* pixels = image.GetRowPtr(y);
            FPixelClass8Mono* clips = clipMap.GetRowPtr(y);
            int x = 0;
            for (; x + 8 <= image.GetCols(); x += 8) {
                float* samples = &pixels[x].r;
                const Float8 a = LoadFloat8(samples), b = LoadFloat8(samples + 8), c = LoadFloat8(samples + 16);
                // Negated so that a level that is no number, for which each comparison fails, also
                // takes the slow path. `low` holds the smaller of the two green thresholds, so no
                // pixel that needs a flag is missed. One such pixel sends all eight through `one`.
                if (Any8(~((a < low.v[0]) & (b < low.v[1]) & (c < low.v[2])))) {
                    for (int i = x; i < x + 8; ++i) clips[i] = one(pixels[i]);
                    continue;
                }
                StoreFloat8(samples, a * gains.v[0]);
                StoreFloat8(samples + 8, b * gains.v[1]);
                StoreFloat8(samples + 16, c * gains.v[2]);
                std::fill(clips + x, clips + x + 8, FPixelClass8Mono{0});
            }
            for (; x < image.GetCols(); ++x) clips[x] = one(pixels[x]);
        }
    });
}

void Neutralize(FPixelClassFlt32RGB& pixel, const Neutralization& settings, const FColorMatrix& matrix) {
    // The weight grows with the mean of the channels: with a lower bound of 11000 and a range of
    // 3500, a mean of 12750 gives 0.5, and from 14500 on the matrix's result replaces the colour
    // entirely.
    const float w = std::clamp(((pixel.r + pixel.g + pixel.b) / 3 - settings.lower) / settings.range, 0.0f, 1.0f);
    if (!(w > 0)) return;
    const FColorFloat32 neutral = matrix * FColorFloat32(pixel);
    pixel = FColorFloat32(pixel.r * (1 - w) + neutral.r * w, pixel.g * (1 - w) + neutral.g * w,
                          pixel.b * (1 - w) + neutral.b * w);
}

}  // namespace

void NewNeutralizationKESTA_Pre(Image& target, const Image& source, const Neutralization& settings,
                                const FColorFloat32& wbGain) {
    // Strength blends, entry by entry, from the identity at 0 to the full inverse at 1.
    const FColorMatrix matrix = FColorMatrix(FColorFloat(1)) * (1 - settings.strength) +
                                FColorMatrixUtils::CalculateInverse(settings.colorMatrix) * settings.strength;
    // If an entry is not finite, the blue threshold below becomes infinite. No pixel exceeds it,
    // and the picture only loses its white balance.
    const bool neutralizes = settings.strength != 0 && std::all_of(std::begin(matrix.m), std::end(matrix.m),
                                                                   [](double v) { return std::isfinite(v); });
    constexpr float kNever = std::numeric_limits<float>::infinity();
    const float blue = neutralizes ? settings.blue : kNever;
    // Red and green lanes get an infinite bound, so only blue lanes can trigger the slower step.
    const EightColors gains(wbGain), most(FColorFloat32(kNever, kNever, blue));
    ForRowBands(static_cast<uint32_t>(source.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            FPixelClassFlt32RGB* pixels = target.GetRowPtr(y);
            if (pixels != source.GetRowPtr(y)) std::copy_n(source.GetRowPtr(y), source.GetCols(), pixels);
            auto neutralize = [&](int begin, int end) {
                for (int x = begin; x < end; ++x)
                    if (pixels[x].b > blue) Neutralize(pixels[x], settings, matrix);
            };
            int x = 0;
            for (; x + 8 <= source.GetCols(); x += 8) {
                float* samples = &pixels[x].r;
                auto isBlue = [&](int i) { return LoadFloat8(samples + 8 * i) > most.v[i]; };
                // Must come before the division, because threshold and matrix apply to balanced
                // colours. One blue pixel is enough to get here, so `neutralize` tests each of the
                // eight again.
                if (Any8(isBlue(0) | isBlue(1) | isBlue(2))) neutralize(x, x + 8);
                for (int i = 0; i < 3; ++i) StoreFloat8(samples + 8 * i, LoadFloat8(samples + 8 * i) / gains.v[i]);
            }
            neutralize(x, source.GetCols());
            for (; x < source.GetCols(); ++x) pixels[x] = FColorFloat32(pixels[x]) / wbGain;
        }
    });
}

void Zt7KestaHighlightRestoration2(Image& image, const stNewhighlightData& given, const FCamdata& data,
                                   const SensorProfile& profile, ClipMap& saturationMap, ClipMap* dreMap,
                                   MEM_INFO& memory) {
    stNewhighlightData capture = given;
    // The same replaced gain is multiplied in and later divided out, so that the two cancel.
    capture.wbGain = UsableGain(given.wbGain);

    const bool correctsBlooming = capture.correctsBlooming || profile.alwaysCorrectsBlooming;
    // The two methods exclude each other: a profile that insists on blooming correction leaves the
    // highlight pixels unused, even if the capture supplies them.
    const bool usesHighlightPixels = !correctsBlooming && capture.highlightPixels;
    const Levels levels(capture);
    const char* const log = "Zt7KestaHighlightRestoration2(): Insufficient memory supplied\n";
    Scratch scratch(memory);
    auto clipMap = scratch.CarveMap<FPixelClass8Mono>(image.GetCols(), image.GetRows(), log);
    auto bloom = scratch.CarveMap<FPixelClass8Mono>(image.GetCols(), image.GetRows(), log);

    // Highlight pixels are compared with the clipped colours.
    LimitAndBalance(image, levels, capture.wbGain, usesHighlightPixels ? 4 : profile.clippedChannelsOfGrey, clipMap);
    // The clip map is already written, so it still tells where the sensor clipped after levels
    // have been estimated here. The limits are balanced to match the picture.
    if (levels.extended) {
        DynamicRangeExtensionWithSelfDeterminedLUT(image, levels.limit * capture.wbGain, capture.activeArea, dreMap);
    } else if (dreMap) {
        // Nothing is estimated in this case, but the caller still gets a map that is written
        // whole.
        ForRowBands(static_cast<uint32_t>(dreMap->GetRows()), NumSysCores(), [&](int first, int last) {
            for (int y = first; y <= last; ++y)
                std::fill_n(dreMap->GetRowPtr(y), dreMap->GetCols(), FPixelClass8Mono{0});
        });
    }
    PreBloomingCorr(image, clipMap, capture, saturationMap, correctsBlooming ? &bloom : nullptr);
    if (correctsBlooming) NewBloomingCorr(image, clipMap, bloom);
    // Strength 0 does not make the call below superfluous, since it also takes the white balance
    // off. At an ISO gain of 2 its thresholds are 5500, 1750 and 7000.
    const bool neutralizes = correctsBlooming && !levels.extended;
    NewNeutralizationKESTA_Pre(image, image,
                               {capture.colorMatrix, 11000 / capture.isoGain, 3500 / capture.isoGain,
                                14000 / capture.isoGain, neutralizes ? 1.0f : 0.0f},
                               capture.wbGain);
    if (!usesHighlightPixels) return;

    // The gains go into the caller's highlight pixels in place, and before OECVer3 reads them.
    // Without tables they are used unscaled.
    if (const auto gains = GenerateSpatialGainHPTablesZt7Chroma(data, capture.fstop)) {
        FPixelProc2::ApplySpatialGainHPChroma2(*capture.highlightPixels, capture.highlightPixelGrid, (*gains)[0],
                                               (*gains)[1], (*gains)[2]);
    }
    OECVer3(image, *capture.highlightPixels, capture.wbGain, capture.activeArea, memory);
}
