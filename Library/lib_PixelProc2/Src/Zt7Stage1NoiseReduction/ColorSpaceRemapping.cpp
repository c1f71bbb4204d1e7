/*
 * Moves red and green towards values that fit the blue of the same pixel, the more readily the
 * closer they already are in terms of noise; blue passes unchanged. CSR makes the white balance
 * usable and picks how gains are read, then Remap works through padded strips, four pixels at a
 * time. For each row NoiseRow must measure the variances before they are read. Green is pulled
 * first, and its new value then decides the target for red, so the two steps can't be swapped.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/ColorSpaceRemapping.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"
#include "Library/lib_PixelProc2/Src/Work/ForStrips.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"

using namespace FPixelProc2;

namespace {

// All for four neighbouring pixels.

// Three relations of a ratio of layers to another one, as quadratics.
struct Relations {
    struct {
        float square, linear, constant;
    } curves[3];

    // What the one nearest to `actual` gives. On a tie the third goes first, then the second.
    Float4 Nearest(Double4 ratio, Double4 actual) const {
        // Worked out in doubles because large terms can cancel. For kGreenByRed, a ratio of 1
        // gives 0.984, 1.082 and 1.073; if the actual ratio is 1, the first is nearest and 0.984
        // is returned.
        Double4 value[3], apart[3];
        for (int i = 0; i < 3; ++i) {
            value[i] = (curves[i].square * ratio + curves[i].linear) * ratio + curves[i].constant;
            apart[i] = value[i] > actual ? value[i] - actual : actual - value[i];
        }
        const Double4 nearer = apart[0] < apart[1] ? value[0] : value[1];
        const Double4 distance = apart[0] < apart[1] ? apart[0] : apart[1];
        return ToFloat4(apart[2] <= distance ? value[2] : nearer);
    }
};
constexpr Relations kGreenByRed = {
    {{-0.0886f, 0.6411f, 0.4315f}, {-0.3188f, 0.7972f, 0.6037f}, {-0.1793f, 0.8612f, 0.3911f}}};
// The third curve is a very steep arch: it peaks at about 1.5 near a green ratio of 1.082 and is
// above 0 only from about 1.054 to 1.110. Elsewhere it falls off so fast that the other two
// usually decide.
constexpr Relations kRedByGreen = {
    {{1.172f, -0.1164f, -0.0234f}, {0, 2.2284f, -1.3267f}, {-1883.6f, 4076.5f, -2204.1f}}};

// How many variances a distance may have, by brightness: from 104 for black down to 52.
template <class Gain>
Float4 ToleranceAt(Float4 brightness, const Gain& gain) {
    // The gain brings the brightness back to the scale of the noise model. Level 0 gives dark = 1
    // and 52 x 2 = 104; level 7192 gives about 0.5, whose fourth power adds only a sixteenth, so
    // about 55; at the limit it is 52.
    const Double4 level = Limit(RoundHalfUp(ToDouble4(brightness) * gain), 0, 14384);
    const Double4 dark = ToDouble4(ToFloat4(level < 14384 ? 14385 - level : Double4{}) / 14385), squared = dark * dark;
    return 52 * (1 + ToFloat4(squared * squared));
}

// The channel moved towards its white-balanced target; the channel itself when nothing sound comes out.
Float4 Pull(Float4 channel, float gain, Float4 target, Double4 variance, Float4 tolerance) {
    const Float4 balanced = channel * gain;
    const Double4 apart = ToDouble4(target) - ToDouble4(balanced);
    // The weight is e to this power: 1 on the target, so the channel moves all the way, and about
    // 0.37 where the squared distance equals tolerance x variance x gain squared. Far from the
    // target it nears 0 and the channel stays.
    const Double4 exponent = -apart * apart / (ToDouble4(tolerance) * variance * gain * gain);
    double exponents[4];
    float weights[4];
    // The factor is the binary logarithm of e, since TwoToThe raises 2 and not e.
    _mm256_storeu_pd(exponents, exponent * 1.4426950408889634);
    for (int i = 0; i < 4; ++i) weights[i] = TwoToThe(exponents[i]);
    const Float4 weight = LoadFloat4(weights);
    const Float4 pulled = (1 - weight) * balanced + weight * target;
    // NaN, as from 0 / 0 when both distance and variance are 0, fails both comparisons, and
    // infinity fails the second. The division returns the result to the scale before white
    // balance.
    return (pulled > 0) & (pulled <= std::numeric_limits<float>::max()) ? pulled / gain : channel;
}

// The noise of red and green in a row, at the mean of the 5 x 5 pixels around each; near the edges at the pixel itself.
// `gainAt(x)` is what four pixels were divided by since the noise model held.
class NoiseRow {
public:
    explicit NoiseRow(int cols) : m_iCols(cols) {
        // Variances are stored four at a time, so the last store may run up to three places past
        // the last column; the spare places take it.
        for (auto& plane : m_adVariance) plane.resize(static_cast<size_t>(cols) + 8);
    }
    Double4 Red(int x) const { return _mm256_loadu_pd(&m_adVariance[0][static_cast<size_t>(x)]); }
    Double4 Green(int x) const { return _mm256_loadu_pd(&m_adVariance[1][static_cast<size_t>(x)]); }

    template <class GainAt>
    void Measure(const PaddedPlanes& planes, int y, bool edge, const FColorFloat32& balance,
                 const ColorNoiseModelOf<double>& noise, const PresentFrames* frames, const GainAt& gainAt) {
        for (int x = 0; x < m_iCols; x += 4) {
            Double4 color[3];
            const float gain[3] = {balance.r, balance.g, balance.b};
            for (int c = 0; c < 3; ++c) {
                Double4 mean{};
                // Needs two rows and columns of padding around the strip. In edge rows the sum is
                // skipped and stays 0, as every lane is then replaced by the pixel itself.
                for (int dy = -2; dy <= 2 && !edge; ++dy)
                    for (int dx = -2; dx <= 2; ++dx) mean += ToDouble4(LoadFloat4(planes.Row(c, y + dy) + x + dx));
                const Float4 own = LoadFloat4(planes.Row(c, y) + x) * gain[c];
                color[c] = mean / 25 * gain[c];
                // The edge is wider at the end: with 100 columns it is 0 and 1 on the left, but 97
                // to 99 on the right.
                for (int i = 0; i < 4; ++i)
                    if (edge || x + i < 2 || x + i >= m_iCols - 3) color[c][i] = own[i];
            }
            // Levels are multiplied back to where the noise model holds, and the variance is
            // divided by the square. A pixel that was divided by 2 is looked up at twice its level
            // and gets a quarter of that variance.
            const auto divisor = gainAt(x);
            Double4 variance[2] = {At(color[0] * divisor, noise.r) / (divisor * divisor),
                                   At(color[1] * divisor, noise.g) / (divisor * divisor)};
            if (frames) {
                // CalculateNoiseVar takes eight pixels, so the four are given twice and the lower
                // half of the result is used. It replaces the variances above, and needs blue too,
                // which is why all three channels are averaged.
                auto twice = [](Double4 v) { return Join8(ToFloat4(v), ToFloat4(v)); };
                const Color8 v = CalculateNoiseVar({twice(color[0]), twice(color[1]), twice(color[2])}, noise, *frames);
                variance[0] = ToDouble4(Half8(v.r, 0)), variance[1] = ToDouble4(Half8(v.g, 0));
            }
            for (int i = 0; i < 2; ++i) _mm256_storeu_pd(&m_adVariance[i][static_cast<size_t>(x)], variance[i]);
        }
    }

private:
    static Double4 At(Double4 level, const NoiseModelOf<double>& noise) {
        // Levels below black count as black; NaN fails the comparison and does so too.
        return noise.Variance(level > 0 ? level : Double4{});
    }

    int m_iCols;
    std::vector<double> m_adVariance[2];
};

// `gainAt(x, y)` as above.
template <class GainAt>
void Remap(const FPixmapTemplate<FPixelClassFlt32RGB>& target, const FPixmapTemplate<FPixelClassFlt32RGB>& source,
           const FColorFloat32& balance, const ColorNoiseModelOf<double>& noiseModel, const PresentFrames* frames,
           const GainAt& gainAt) {
    const int cols = source.GetCols(), rows = source.GetRows();
    ForStrips(source, 2, [&](const PaddedPlanes& planes, int first, int last) {
        NoiseRow noise(cols);
        for (int y = first; y <= last; ++y) {
            auto gainInRow = [&](int x) { return gainAt(x, y); };
            noise.Measure(planes, y, y < 2 || y >= rows - 3, balance, noiseModel, frames, gainInRow);
            for (int x = 0; x < cols; x += 4) {
                const Float4 red = LoadFloat4(planes.Row(0, y) + x), green = LoadFloat4(planes.Row(1, y) + x),
                             blue = LoadFloat4(planes.Row(2, y) + x);
                const Float4 balancedRed = red * balance.r, balancedGreen = green * balance.g,
                             balancedBlue = blue * balance.b;
                const Float4 tolerance = ToleranceAt((balancedRed + balancedGreen + balancedBlue) / 3, gainAt(x, y));
                // Keeps the ratios finite where blue is 0, negative or tiny. The targets are still
                // multiplied by the blue itself.
                const Float4 unit = balancedBlue > 1 ? balancedBlue : Float4{} + 1;
                const Double4 redRatio = ToDouble4(balancedRed / unit), greenRatio = ToDouble4(balancedGreen / unit);

                const Float4 greenTarget = kGreenByRed.Nearest(redRatio, greenRatio) * balancedBlue;
                // With all balanced channels at 200 the red ratio is 1 and the green target 0.984
                // x 200 = 196.8. If green got there, its new ratio 0.984 would give red a target
                // of about 199.4.
                const Float4 newGreen = Pull(green, balance.g, greenTarget, noise.Green(x), tolerance);
                const Double4 newRatio = ToDouble4(newGreen) * balance.g / ToDouble4(unit);
                const Float4 redTarget = kRedByGreen.Nearest(newRatio, redRatio) * balancedBlue;
                const Float4 newRed = Pull(red, balance.r, redTarget, noise.Red(x), tolerance);

                // Ratios mean nothing if a channel is at or below black, so such pixels are copied
                // as they are.
                const Int4 positive = (red > 0) & (green > 0) & (blue > 0);
                const Float4 r = positive ? newRed : red, g = positive ? newGreen : green;
                for (int i = 0; i < std::min(4, cols - x); ++i)
                    *target.PixelAt(x + i, y) = FColorFloat32(r[i], g[i], blue[i]);
            }
        }
    });
}

}  // namespace

void CSR(const FPixmapTemplate<FPixelClassFlt32RGB>& target, const FPixmapTemplate<FPixelClassFlt32RGB>& source,
         const FColorFloat& balance, const ColorNoiseModelOf<double>& noise, const PresentFrames* frames,
         const FPixmapTemplate<FPixelClassFlt32Mono>* gains) {
    constexpr FColorFloat kNoGains(1);
    // Pull divides by these gains, so unusable ones are replaced before anything is computed.
    FColorFloat valid = balance;
    ValidateWBGain(&valid, &kNoGains);
    if (!gains) return Remap(target, source, FColorFloat32(valid), noise, frames, [](int, int) { return 1.0; });
    // With a gain map the frames are left out and the noise comes from the model alone. The map is
    // read at the places of the picture, so it must be at least as large; the count ends the load
    // at the end of the row.
    Remap(target, source, FColorFloat32(valid), noise, nullptr, [gains](int x, int y) {
        return ToDouble4(Half8(LoadFloat8(&gains->PixelAt(x, y)->v, std::min(4, gains->GetCols() - x)), 0));
    });
}
