#include "Library/lib_PixelProc2/Src/LocalContrast/WaveletLocalContrast.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

#include "Library/lib_PixelProc2/Src/Color/LabConversion.h"
#include "Library/lib_PixelProc2/Src/Filters/GaussianKernels.h"
#include "Library/lib_PixelProc2/Src/Filters/WaveletTransform.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"

namespace FPixelProc2 {
namespace {

using Plane = FPixmapTemplate<FPixelClassFlt32Mono>;

constexpr float kRatioLimit = 0.35f;  // lightness moves by no more

// What each strength level does to the details: the gain by scale, as a polynomial of its logarithm, and what the
// smallest picture is sharpened by; black-and-white pictures have an amount of their own.
struct Strength {
    double gain[6];
    float sharpen, sharpenMonochrome;
};
constexpr Strength kStrengths[] = {
    {{0.994647332, 0.113350012, -0.032330066, 0.00445408, -0.000281684, 6.81e-06}, 0.5333f, 0.5333f},
    {{1.099293936, 0.358326532, -0.668526998, 0.635982596, -0.279390474, 0.046667511}, 0.6667f, 0.6667f},
    {{1.121630917, 0.459364101, -0.8892682, 0.865612984, -0.385829071, 0.064953153}, 0.8667f, 0.8667f},
    {{1.144235149, 0.56701199, -1.129763281, 1.120466442, -0.505730121, 0.085778859}, 1, 1},
    {{1.156549415, 0.662350458, -1.403245496, 1.473314702, -0.693200928, 0.12130233}, 1.3f, 1.2f},
    {{1.167312141, 0.717966942, -1.537551333, 1.626538431, -0.769130554, 0.135002203}, 1.6f, 1.4f},
    {{1.176575234, 0.766115226, -1.653807682, 1.759424184, -0.83512344, 0.146938793}, 2, 1.6f},
};
const Strength& StrengthOf(const LCEData& settings) { return kStrengths[std::clamp(settings.m_iLevel, 0, 6)]; }

double polyval(const double (&coefficients)[6], double x) {
    double sum = 0;
    for (int i = 0; i < 6; ++i) sum += coefficients[i] * std::pow(x, i);
    return sum;
}

bool IsLow(const LCEData& settings) { return settings.m_usImageSize.Contains("LOW"); }
bool IsPortrait(const LCEData& settings) { return settings.m_usPictureStyle == "Portrait"; }

// How a level's details are amplified. Of what that adds beyond the threshold, only a part counts.
struct DetailGain {
    float gain, threshold, beyond;

    // `level` counts from the finest scale.
    DetailGain(const LCEData& settings, int level) {
        static constexpr float kThresholds[] = {25, 25, 100, 100, 100, 100};
        static constexpr float kBeyond[] = {0.8f, 0.7f, 0.6f, 0.6f, 0.55f, 0.5f};
        threshold = kThresholds[level];
        beyond = kBeyond[level];
        const double scale = std::log(std::sqrt(2.0 * ((2 << (kWaveletLevels - 1 - level)) - 1)));
        gain = static_cast<float>(polyval(StrengthOf(settings).gain, scale));
        if (IsLow(settings))
            gain = 1 + 0.5f * (gain - 1);
        else if (IsPortrait(settings))
            gain = 1 + (level > 0 ? 0.9f : 0.5f) * (gain - 1);
        gain = Limit(gain, 1.f, 10.f);
    }
    void Apply(float* details, int count) const {
        if (gain == 1) return;
        const DetailGain g = *this;
        for (int i = 0; i < count; ++i) {
            const float magnitude = std::abs(details[i]), most = magnitude + g.threshold;
            float raised = g.gain * magnitude;
            raised = raised > most ? most + (raised - most) * g.beyond : raised;
            details[i] = std::copysign(raised, details[i]);
        }
    }
};

// Sharpens what the last level left of the picture.
void DWT_LowestSizeSharp(const Plane& smallest, const LCEData& settings) {
    float amount = 0.3f * (IsLow(settings) ? 0.12f : 0.15f);
    if (IsPortrait(settings)) amount *= 0.8f;
    if (settings.m_fScaleRatio >= 8) amount *= 0.7f;
    amount *= settings.m_bMonochrome ? StrengthOf(settings).sharpenMonochrome : StrengthOf(settings).sharpen;
    const auto kernel = CreateGaussianKernel2D(1, 3, 1, 3);
    CreateUnsharpMask2D(kernel.get(), 1, 1, amount);
    const double total = std::accumulate(kernel.get(), kernel.get() + 9, 0.0);  // not quite 1
    std::transform(kernel.get(), kernel.get() + 9, kernel.get(),
                   [total](float tap) { return static_cast<float>(tap / total); });

    const int cols = smallest.GetCols(), rows = smallest.GetRows();
    std::vector<float> copy;
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) copy.push_back(*smallest.PixelAt(x, y));
    const float* before = copy.data();
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) {
            double sum = 0;
            for (int i = 0; i < 9; ++i) {
                int atX = std::clamp(x + i % 3 - 1, 0, cols - 1), atY = std::clamp(y + i / 3 - 1, 0, rows - 1);
                sum += static_cast<double>(kernel[i]) * before[atY * cols + atX];
            }
            *smallest.PixelAt(x, y) = static_cast<float>(sum);
        }
}

int RoundUp(int size, int unit) { return (size + unit - 1) / unit * unit; }

// The side of the wavelet's plane, where the picture's end at `end`. The edge is repeated beyond it, and from some 200
// pixels on that changes nothing any more.
int PlaneSide(int end, int whole, bool window) {
    return window ? RoundUp(end, 64) : std::min(RoundUp(std::max(whole, end), 128), RoundUp(end + 256, 128));
}

std::optional<WaveletLevels> CarveLevels(int cols, int rows, Scratch& scratch) {
    try {
        return CarveWaveletLevels(cols, rows, scratch,
                                  "Insufficient memory. Stage 3-> Sharpen -> Zt7LCE_DWT() -> pTempMonoIn;\n");
    } catch (const FExceptionPixelProc2&) {
        return std::nullopt;
    }
}

}  // namespace

void Zt7LCE_DWT(FPixmapTemplate<FPixelClass48RGB> image, LCEData settings, MEM_INFO& memory) {
    if (settings.IsCancelled()) {
        FDebugPrintf("Zt7 Stage 3-> Sharpen -> Zt7LCE_DWT() -> CANCELLED. LCE radius = %f;\n", 1.0);
        return;
    }
    const FRect& active = settings.m_rcActiveImage;
    const FRect area(std::max(active.GetLeft(), 0), std::max(active.GetTop(), 0),
                     std::min(active.GetRight(), image.GetCols()), std::min(active.GetBottom(), image.GetRows()));
    if (area.IsEmpty()) return;
    Scratch scratch(memory);
    const auto levels =
        CarveLevels(PlaneSide(area.GetRight(), settings.m_rcImageArea.GetCols(), settings.m_bWindow),
                    PlaneSide(area.GetBottom(), settings.m_rcImageArea.GetRows(), settings.m_bWindow), scratch);
    if (!levels) return;

    const auto toLab = settings.m_bMultiFrame ? rgb2lab_Image_MXD : rgb2lab_Image;
    const auto fromLab = settings.m_bMultiFrame ? lab2rgb_Image_MXD : lab2rgb_Image;
    DoThreadedPixZoom(toLab, &image, &image, static_cast<uint32_t>(area.GetBottom()), &settings, NumSysCores(),
                      static_cast<uint32_t>(area.GetTop()));

    std::vector<DetailGain> gains;
    for (int level = 0; level < kWaveletLevels; ++level) gains.emplace_back(settings, level);
    auto readLightness = [&](int y, float* row) {
        const FPixelClass48RGB* from = image.GetRowPtr(std::clamp(y, area.GetY0(), area.GetY1()));
        std::fill_n(row, area.GetLeft(), from[area.GetX0()].r);
        for (int x = area.GetLeft(); x < area.GetRight(); ++x) row[x] = from[x].r;
        std::fill(row + area.GetRight(), row + levels->front().GetCols(), from[area.GetX1()].r);
    };
    Do_DWT_forward(
        readLightness, [&](int level, float* details, int count) { gains[level].Apply(details, count); }, *levels);

    const Plane& last = levels->back();
    DWT_LowestSizeSharp({last.GetBuffer(), last.GetCols() / 2, last.GetRows() / 2, last.GetBytesPerLine()}, settings);

    Do_DWT_backward(*levels, [&](int y, const float* row) {
        if (y < area.GetTop() || y >= area.GetBottom()) return;
        FPixelClass48RGB* to = image.GetRowPtr(y);
        for (int x = area.GetLeft(); x < area.GetRight(); ++x) {
            const float before = to[x].r;
            const float lightness = Limit(row[x], (1 - kRatioLimit) * before, (1 + kRatioLimit) * before);
            to[x].r = static_cast<uint16_t>(std::min(lightness + 0.5f, 65535.f));
        }
        const auto here = static_cast<uint32_t>(y);
        PixBandRecord record{fromLab, &image, &image, here, here, 0, &settings, nullptr};
        fromLab(&record);
    });
}

}  // namespace FPixelProc2
