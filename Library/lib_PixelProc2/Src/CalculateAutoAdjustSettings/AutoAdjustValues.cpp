/*
 * Derives slider values from percentiles, mostly as base-2 logarithms, where a difference of 1 is
 * a factor of two. For single pictures the exposure comes first, and the levels are shifted by it
 * before contrast, shadow, highlight and fill light are taken from them. For composed ones the
 * white level comes first, and the other values use levels as parts of it.
 */
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustValues.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

using namespace FPixelProc2;

namespace {

struct Brightness {
    double m_dLevel = 0;   // of the brightest channel
    double m_dChroma = 0;  // the strongest
};

// The centre counts most; very dark and very bright pixels hardly count.
template <class Pixel>
Brightness MeasureBrightness(const FPixmapTemplate<Pixel>& image, const FRect& area) {
    const int centerX = (area.GetLeft() + area.GetRight()) / 2, centerY = (area.GetTop() + area.GetBottom()) / 2;
    // The square of the distance at which the weight falls to 1/e. An area of 400 x 300 at the
    // origin has its centre at (200, 150), which gives 8004, or about 89 pixels. The minimum
    // avoids a division by zero.
    const double spread = std::max(0.2668 * centerX * centerY, 1e-3);
    auto nearness = [spread](int distance) { return std::exp(-static_cast<double>(distance) * distance / spread); };
    // The weight for nearness is a product of a row's and a column's part, so one exponential for
    // each is enough.
    std::vector<double> columns;
    for (int x = area.GetLeft(); x < area.GetRight(); ++x) columns.push_back(nearness(x - centerX));

    Brightness result;
    double sum = 0, weights = 0;
    for (int y = area.GetTop(); y < area.GetBottom(); ++y) {
        const double row = nearness(y - centerY);
        const Pixel* pixels = image.PixelAt(area.GetLeft(), y);
        for (size_t x = 0; x < columns.size(); ++x) {
            const double r = pixels[x].r, g = pixels[x].g, b = pixels[x].b, most = std::max({r, g, b});
            // Rises from 0.01 at 128 to 1 at 1024; the other one falls from 1 at 8192 to 0.01 at
            // 16384. Neither reaches 0, so a picture that is dark throughout still has a mean.
            const double notDark = 0.99 * Limit((most - 128) / 896, 0.0, 1.0) + 0.01,
                         notBright = 0.99 * Limit(2 - most / 8192, 0.0, 1.0) + 0.01;
            const double weight = row * columns[x] * notDark * notBright;
            sum += weight * most;
            weights += weight;
            // The distance from the grey axis: 0 for grey, 0.816 of the sum for a pure red.
            // Dividing by at least 128 keeps tiny differences in dark pixels from counting as
            // strong colour.
            const double chroma = std::sqrt((g - b) * (g - b) / 2 + (2 * r - g - b) * (2 * r - g - b) / 6);
            result.m_dChroma = std::max(result.m_dChroma, chroma / std::max(128.0, r + g + b));
        }
    }
    result.m_dLevel = sum / std::max(0.01, weights);
    return result;
}

double LimitProposal(double value) { return Limit(value, -2.0, 2.0); }
// Nearly the value itself around 0, but never beyond 0.32: 1 becomes 0.27.
double Soften(double value) { return std::atan(5 * value) / 5; }

}  // namespace

template <class Pixel>
AutoAdjustValues FPixelProc2::CalculateAutoAdjustValuesZt7(std::span<const int16_t> percentiles,
                                                           const FPixmapTemplate<Pixel>& image, const FRect& area,
                                                           std::optional<float> givenBrightness) {
    // The share of the picture that is neither black nor white, at eleven places.
    const int last = static_cast<int>(percentiles.size()) - 1;
    // The index of the first percentile from `from` on that passes, or -1.
    auto firstWith = [&](int from, auto test) {
        const auto found = std::find_if(percentiles.begin() + from, percentiles.end(), test);
        return found == percentiles.end() ? -1 : static_cast<int>(found - percentiles.begin());
    };
    int low = firstWith(0, [](int16_t level) { return level > 127; });
    if (low < 0) low = last;
    int high = firstWith(low, [](int16_t level) { return level >= 13400; });
    // The last one below 13400, but not before low.
    high = high < 0 ? last : std::max(high - 1, low);
    if (percentiles.front() > 13400) low = high = 0;
    double level[11];
    for (int i = 0; i <= 10; ++i) {
        // Places between two percentiles are interpolated: from 4 to 79, the second place is 11.5,
        // halfway between numbers 11 and 12. The minimum of 1 keeps the logarithm finite.
        const double at = low + (high - low) * i / 10.0, part = at - std::floor(at);
        auto percentile = [&](double index) { return std::max<double>(percentiles[static_cast<size_t>(index)], 1); };
        level[i] = std::log2((1 - part) * percentile(std::floor(at)) + part * percentile(std::ceil(at)));
    }

    const Brightness measured = MeasureBrightness(image, area);
    // A level of about 1448 needs no change, half of it needs +1.
    double exposure = 10.5 - std::log2(std::max(1.0, givenBrightness ? *givenBrightness : measured.m_dLevel));
    // The weights add up to 68. This middle is moved only as far as its limits demand: without a
    // given brightness, 6.5 adds 0.5 to the exposure and 8 adds nothing.
    const double middle = exposure + (level[1] + 2 * level[2] + 4 * level[3] + 8 * level[4] +
                                      16 * (level[5] + level[6] + level[7]) + 4 * level[8] + level[9]) /
                                         68;
    exposure += Limit(middle, givenBrightness ? 6.0 : 7.0, givenBrightness ? 12.0 : 10.5) - middle;
    // At most 0, and lower the more percentiles are near white. Subtracting it therefore raises
    // exposure and highlight: with high = 40 of 79 by 0.49.
    const double headroom = 0.5 * std::log2(static_cast<double>(std::max(high, 1)) / last);
    const double dark = std::log2(1 - static_cast<double>(low) / last);

    AutoAdjustValues values;
    values.m_dExposure = LimitProposal(exposure - headroom);
    // Uses the limited exposure, so that the other sliders fit the one that is proposed.
    for (double& l : level) l += values.m_dExposure - 2;
    const double unit = std::atan(2.0);
    values.m_dContrast = LimitProposal(1.7 * std::atan(5.7 - 0.2667 * (3 * level[8] - level[2])) / unit + dark);
    // Positive shadow and negative highlight values count in full; the opposite ones are softened.
    const double shadow = 6 - 0.2 * (4 * level[1] + level[2]), highlight = 10 - 0.2 * (4 * level[9] + level[8]);
    values.m_dShadow = LimitProposal(dark + (shadow < 0 ? Soften(shadow) : shadow));
    values.m_dHighlight = LimitProposal((highlight > 0 ? Soften(highlight) : highlight) - headroom);
    // Arctangents bound this and the fill light, so they need no limit. A grey picture gets 0.17,
    // and strong colour gives a negative value.
    values.m_dSaturation = 0.4 * std::atan(0.5 - measured.m_dChroma) / unit;
    values.m_dFillLight = 0.8 * std::atan(0.5 - 0.05 * (3 * level[2] - level[8])) / unit;
    return values;
}
template AutoAdjustValues FPixelProc2::CalculateAutoAdjustValuesZt7(std::span<const int16_t>,
                                                                    const FPixmapTemplate<FPixelClass48RGB>&,
                                                                    const FRect&, std::optional<float>);
template AutoAdjustValues FPixelProc2::CalculateAutoAdjustValuesZt7(std::span<const int16_t>,
                                                                    const FPixmapTemplate<FPixelClass48SRGB>&,
                                                                    const FRect&, std::optional<float>);

AutoAdjustValues FPixelProc2::CalculateAutoAdjustValuesDRX(std::span<const int16_t> percentiles,
                                                           const FColorFloat32& mean, ComposedTones& tones) {
    auto percentile = [&](size_t i) { return std::max<double>(percentiles[i], 1); };
    tones.m_dBlackLevel = 0;
    // Only a quarter of the way to the brightest pixel, so that a few highlights don't set it
    // alone: 8000 and 16000 give 10000. The lambda below reads this level, so it has to be set
    // first.
    tones.m_dWhiteLevel = 0.75 * percentile(78) + 0.25 * percentile(79);
    auto part = [&](size_t i) { return percentile(i) / tones.m_dWhiteLevel; };
    tones.m_dRange = 16384 * part(79);

    AutoAdjustValues values;
    const double brightness = (static_cast<double>(mean.r) + mean.g + mean.b) / 3 / tones.m_dWhiteLevel;
    // The average of two wishes: that the top two percentiles come to the white level, and that
    // the mean comes to 0.145 of the brightest one. The minimum keeps a black picture finite.
    values.m_dExposure =
        -(std::log2((part(78) + part(79)) / 2) + std::log2(std::max(1e-6, brightness) / part(79) / 0.145)) / 2;
    // Is 0 when the 80 % level is seven times the 20 % level.
    values.m_dContrast = std::log2(7 * part(15) / part(63));
    // Highlight and shadow bring the 95 % level to 0.91 and the 5 % level to 0.051, less what the
    // exposure already does.
    values.m_dHighlight = std::log2(0.91 / part(75)) - values.m_dExposure;
    values.m_dShadow = std::log2(0.051 / part(3)) - values.m_dExposure;
    return values;
}
