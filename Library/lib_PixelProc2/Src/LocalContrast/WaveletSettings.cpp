/*
 * Turns a request into the numbers of the wavelet filter: the area to change, the plane to
 * transform, a gain rule for each level and one sharpening kernel. The constructor clips the area
 * first, as the plane's sides follow from its right and bottom ends. Gains and kernel both start
 * from the table row of the strength level and are then weakened for the low size and the portrait
 * style.
 */
#include "Library/lib_PixelProc2/Src/LocalContrast/WaveletSettings.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "Library/lib_PixelProc2/Src/Filters/GaussianKernels.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

namespace {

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
// Above the highest level details gain this much more, from the finest on.
constexpr float kBeyondStrongest[kWaveletLevels] = {0.055f, 0.05f, 0.045f, 0.04f, 0.045f, 0.03f};
// Levels below 0 read the first row and those above 6 the last, so none reads outside the table.
const Strength& StrengthOf(const LCEData& settings) { return kStrengths[std::clamp(settings.m_iLevel, 0, 6)]; }

double polyval(const double (&coefficients)[6], double x) {
    double sum = 0;
    for (int i = 0; i < 6; ++i) sum += coefficients[i] * std::pow(x, i);
    return sum;
}

bool IsLow(const LCEData& settings) { return settings.m_eImageSize == IMAGE_SIZE_LOW; }
bool IsPortrait(const LCEData& settings) { return settings.m_usPictureStyle == "Portrait"; }

// The finest level, 0, has the largest argument, ln sqrt(126) or about 2.42; level 5 has ln
// sqrt(2), about 0.35. There strength 3 gives a gain near 1.245, which the portrait style makes
// 1.22 and the low size 1.122. The low size wins when both apply.
float GainOf(const LCEData& settings, int level) {
    const double scale = std::log(std::sqrt(2.0 * ((2 << (kWaveletLevels - 1 - level)) - 1)));
    auto gain = static_cast<float>(polyval(StrengthOf(settings).gain, scale));
    if (settings.m_iLevel >= 7) gain += kBeyondStrongest[level];
    if (IsLow(settings))
        gain = 1 + 0.5f * (gain - 1);
    else if (IsPortrait(settings))
        gain = 1 + (level > 0 ? 0.9f : 0.5f) * (gain - 1);
    // A gain below 1 would weaken the details.
    return Limit(gain, 1.f, 10.f);
}

// Unlike in the gain, low size and portrait style both count here. At normal size strength 6 in
// colour gives 0.3 * 0.15 * 2 = 0.09; portrait makes it 0.072, and a scale ratio from 8 on 0.0504.
std::array<float, 9> SharpeningOf(const LCEData& settings) {
    float amount = 0.3f * (IsLow(settings) ? 0.12f : 0.15f);
    if (IsPortrait(settings)) amount *= 0.8f;
    if (settings.m_fScaleRatio >= 8) amount *= 0.7f;
    amount *= settings.m_bBnW ? StrengthOf(settings).sharpenMonochrome : StrengthOf(settings).sharpen;
    const auto kernel = FPixelProc2::CreateGaussianKernel2D(1, 3, 1, 3);
    FPixelProc2::CreateUnsharpMask2D(kernel.get(), 1, 1, amount);
    const double total = std::accumulate(kernel.get(), kernel.get() + 9, 0.0);  // not quite 1
    // Weights that sum to 1 keep even areas at their level.
    std::array<float, 9> weights;
    std::transform(kernel.get(), kernel.get() + 9, weights.begin(),
                   [total](float tap) { return static_cast<float>(tap / total); });
    return weights;
}

int RoundUp(int size, int unit) { return (size + unit - 1) / unit * unit; }

// The side of the plane, where the picture's end at `end`. From some 200 pixels beyond it on, the repeated edge changes
// nothing any more.
int PlaneSide(int end, int whole, bool window) {
    // Sides are multiples of 64, as six levels halve them six times. An area that ends at 3000 in
    // a picture 6000 wide gets min(6016, 3328) = 3328; a window that ends at 1000 gets 1024.
    return window ? RoundUp(end, 64) : std::min(RoundUp(std::max(whole, end), 128), RoundUp(end + 256, 128));
}

}  // namespace

WaveletSettings::WaveletSettings(const LCEData& settings, const FSize& picture) : m_Sharpening(SharpeningOf(settings)) {
    const FRect &active = settings.m_rcActiveImage, &whole = settings.m_rcImageArea;
    m_rcArea = FRect(std::max(active.GetLeft(), 0), std::max(active.GetTop(), 0),
                     std::min(active.GetRight(), picture.GetCols()), std::min(active.GetBottom(), picture.GetRows()));
    m_szPlane = FSize(PlaneSide(m_rcArea.GetRight(), whole.GetCols(), settings.m_bWindow),
                      PlaneSide(m_rcArea.GetBottom(), whole.GetRows(), settings.m_bWindow));
    constexpr float kThresholds[] = {25, 25, 100, 100, 100, 100}, kBeyond[] = {0.8f, 0.7f, 0.6f, 0.6f, 0.55f, 0.5f};
    for (int i = 0; i < kWaveletLevels; ++i) m_Gains[i] = {GainOf(settings, i), kThresholds[i], kBeyond[i]};
}
