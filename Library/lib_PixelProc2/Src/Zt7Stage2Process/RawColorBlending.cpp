/*
 * Corrects colours by a matrix and, where pixels are dark or pale, mixes the result with the
 * uncorrected colour and with a version whose small values are taken off. The constructors compute
 * the lookup tables and choose one of three ways for the job. RawBlendColorDQ then follows that
 * way: gain alone, matrix alone, or Blend and then the gain. Blend handles eight pixels together,
 * so its special cases are chosen lane by lane.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/RawColorBlending.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <numbers>

namespace {

constexpr int kLastShrink = 1023;

// Composed pictures are developed paler: 0.7 of the colour, 0.3 of its luma.
constexpr FColorMatrix kPaler(0.7897, 0.1761, 0.0342, 0.0897, 0.8761, 0.0342, 0.0897, 0.1761, 0.7342);

// The two lists pair up by position, so level 64 has exponent 5, and both must keep the length of
// 10 that is passed on.
PixAdaptLUT MakeExponents() {
    constexpr int32_t kLevels[] = {0, 16, 32, 64, 128, 256, 512, 1024, 2048, 4096};
    constexpr double kExponents[] = {15, 15, 8, 5, 3, 2.5, 3.25, 4, 4, 4};
    return {kExponents, kLevels, 10, 4096};
}

std::array<float, 901> MakeKeep(double exponent) {
    std::array<float, 901> keep;
    for (int i = 0; i < 900; ++i) {
        // t falls from 1 at index 0 to 0.5 at 450. An exponent of 8 turns 0.5 into about 0.004, so
        // the share drops fast above the knee.
        float t = ((4.0f - static_cast<float>(i) * 0.0033333334f) - 1.0f) / 3.0f;
        keep[i] = (static_cast<float>(std::pow(t, exponent) * 3.0 + 1.0) - 1.0f) / 3.0f;
    }
    // Exactly 0, because Blend returns early on the strength of it.
    keep[900] = 0;
    return keep;
}

// The table continued to negative indexes, where it has the other sign.
Float8 LookUp(const TanhLUT& table, Float8 index) {
    // A gather checks no bounds, so indexes past the end take the last entry.
    Float8 last = AllFloat8(kLastShrink), limited = Min8(Max8(index, -last), last);
    Float8 value = Gather8(table.data(), ToInt8(Abs8(limited)));
    return limited < 0 ? -value : value;
}

Float8 Brightest(const Color8& c) { return Max8(Max8(c.r, c.g), c.b); }

// `longest` is the largest amplitude by its slope.
TanhLUT MakeTanhCurve(double amplitude, double slope, float scale, double longest) {
    TanhLUT table;
    // Amplitude 4, slope 0.8 and scale 16 give 0.003125, so the phase reaches pi near index 1005
    // and the entries behind it are 0. Large values, limited to the last index, thus lose nothing.
    const double kappa = 0.5 / (scale * longest) * 0.5;
    for (int i = 0; i <= kLastShrink; ++i) {
        double phase = kappa * i, fade = phase < std::numbers::pi ? (std::cos(phase) + 1) * 0.5 : 0;
        table[i] = static_cast<float>(std::tanh(slope * i / (amplitude * scale)) * amplitude * fade);
    }
    return table;
}

}  // namespace

TanhLUT MakeTanhLUT(double amplitude, double slope, float scale) {
    return MakeTanhCurve(amplitude, slope, scale, amplitude / slope);
}

std::array<TanhLUT, 3> MakeTanhLUT(const FColorFloat& amplitude, const FColorFloat& slope, float scale) {
    const double longest = std::max({amplitude.r / slope.r, amplitude.g / slope.g, amplitude.b / slope.b});
    return {MakeTanhCurve(amplitude.r, slope.r, scale, longest), MakeTanhCurve(amplitude.g, slope.g, scale, longest),
            MakeTanhCurve(amplitude.b, slope.b, scale, longest)};
}

// kPaler stands to the right of the matrix, so it acts on the colour first. Its rows add up to 1,
// which leaves grey as it is.
RawBlendingTables::RawBlendingTables(const DevelopJob& job, const FColorMatrix& matrix)
    : m_Matrix(job.m_Settings.m_bComposed ? matrix * kPaler : matrix),
      m_bKeepsNegative(HasDigitalGain(job)),
      m_fKnee(job.m_Settings.m_uiCameraType == 22 ? 200 : 150),
      m_fBrightness(job.m_Settings.m_uiCameraType == 22 || job.m_Geometry.m_uiISOReduction >= 2 ? 4 : 1),
      m_afKeep(MakeKeep(job.m_Settings.m_uiCameraType == 22 ? 4 : 8)),
      m_afShrink(MakeTanhLUT(4, 0.8, kShrinkScale)),
      m_Exponents(MakeExponents()) {
    if (!m_Exponents.IsAvailable()) throw std::bad_alloc();
}

RawColorBlending::RawColorBlending(const DevelopJob& job, const FColorMatrix& matrix)
    : RawBlendingTables(job, matrix),
      m_eWay(job.m_Settings.m_bBnW        ? Way::GainOnly
             : job.m_Settings.m_bComposed ? Way::MatrixOnly
                                          : Way::Blend),
      m_fISOGain(ISOGainOf(job)) {}

Color8 RawColorBlending::RawBlendColorDQ(const Color8& color) const {
    // Needs no gain, as ISOGainOf gives 1 for a composition.
    if (m_eWay == Way::MatrixOnly)
        return m_Matrix * ForChannels([&](Float8 v) { return Min8(Max8(v, Float8{}), AllFloat8(kMostColor)); }, color);
    return ApplyGain(m_eWay == Way::GainOnly ? color : Blend(color, Brightest(color)));
}

Color8 RawColorBlending::RawBlendColorDQ(const Color8& color, Float8 divisors) const {
    if (m_eWay != Way::MatrixOnly) return RawBlendColorDQ(color);
    // A pixel of 8000 with a divisor of 4 is judged like one of 2000, while its colour stays
    // undivided.
    return ApplyGain(Blend(color, Brightest(color) / divisors));
}

Color8 RawColorBlending::ApplyGain(const Color8& color) const {
    return ForChannels([this](Float8 v) { return v * m_fISOGain; }, color);
}

Color8 RawColorBlending::Blend(const Color8& c, Float8 brightest) const {
    // Values below 0 are noise. They count by their size for the hue, but would lift the blacks in the picture.
    const Color8 own = m_bKeepsNegative ? c : ForChannels([](Float8 v) { return Max8(v, Float8{}); }, c);
    const Color8 corrected = m_Matrix * own;

    const Float8 bright = brightest * m_fBrightness;
    // With a knee of 150 and a factor of 4, a brightest channel of 100 gives 400 - 150 = 250. Up
    // to the knee the step is 1.
    const Float8 step = RoundHalfUp8(Min8(Max8(bright - m_fKnee, AllFloat8(1)), AllFloat8(900)));
    // At step 900 a pixel keeps 0, and the mix below would yield the corrected colour anyway. One
    // lane under 900 sends all eight through the mix.
    if (!Any8(step < 900)) return corrected;

    const Float8 r = Abs8(c.r), g = Abs8(c.g), b = Abs8(c.b);
    const Float8 high = Max8(r, Max8(g, b)), range = high - Min8(r, Min8(g, b));
    // The place on a circle of six parts: pure green gives 2, then 2 / 6 = 0.333. Grey pixels
    // divide by 0 here and get hue 0 in the next statement.
    Float8 hue = r == high ? (g - b) / range : g == high ? (b - r) / range + 2 : (r - g) / range + 4;
    hue = range == 0 ? Float8{} : (hue < 0 ? hue + 6 : hue) * 0.16666667f;
    const Float8 saturation = range == 0 ? Float8{} : range / high;

    Float8 weights{}, strength{};
    for (int i = 0; i < 7; ++i) {
        // Linear between neighbouring hues: 0.25 lies halfway from yellow to green, so its
        // strength is (0.7 + 1) / 2 = 0.85.
        Float8 weight = 1 - Min8(AllFloat8(1), 6 * Abs8(static_cast<float>(i / 6.0) - hue));
        weights += weight;
        strength += weight * kHueStrengths[i];
    }
    strength /= weights;

    const Float8 towardsKnee = Min8(AllFloat8(m_fKnee), bright) / m_fKnee, squared = towardsKnee * towardsKnee;
    Float8 keep = Gather8(m_afKeep.data(), ToInt8(step)) * (1 - saturation * squared);
    // For dark or pale pixels the exponents near 0 and the factor 1, so an unreliable hue hardly
    // counts.
    keep = Power8(Power8(strength, squared), saturation) * keep;
    const auto level = [](Float8 v) { return v / 14335 * 4095; };
    const Float8 exponent = m_Exponents.At((level(c.r) + level(c.g) + level(c.b)) * 0.33f);
    const Float8 alpha = Power8(Min8(Max8(keep, Float8{}), AllFloat8(1)), exponent);
    // Undoes the exponent, so beta is the limited keep again. A keep of 0.5 with exponent 4 gives
    // alpha 0.0625; the mix is then 0.0625 of the own colour and 0.46875 each of the shrunk and
    // the corrected one.
    const Float8 beta = Power8(alpha, 1 / exponent);

    // What is dark shrinks, then what deviates from grey.
    auto shrink = [&](Float8 v) {
        // The table takes its index in sixteenths but returns unscaled values. A 1 becomes 16, the
        // table gives about 0.79, and 16 - 12.6 = 3.4 sixteenths are left.
        Float8 scaled = v * kShrinkScale;
        return scaled - LookUp(m_afShrink, RoundHalfUp8(scaled)) * kShrinkScale;
    };
    const Color8 u = ForChannels(shrink, corrected);
    const Float8 grey = _mm256_floor_ps(RoundHalfUp8((u.g + u.g + u.r) + u.b) / 4);
    auto mix = [&](Float8 shrunk, Float8 full, Float8 before) {
        Float8 pale = shrunk / kShrinkScale - LookUp(m_afShrink, RoundHalfUp8(shrunk) - grey);
        return (1 - alpha) * (beta * pale + (1 - beta) * full) + alpha * before;
    };
    return ForChannels(mix, u, corrected, own);
}
