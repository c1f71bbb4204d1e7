/*
 * Builds a film curve per channel that goes from input through gains and exposure to linear light.
 * The sliders are limited first and then shifted by the chosen look. The curve is a power around
 * mid grey in encoded values, followed by a shadow or highlight gain. It is evaluated at every
 * 32nd entry and interpolated between.
 */
#include "Library/lib_PixelProc2/Src/ToneLUT/Earlier/FinalToneCurve.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/ToneLUT/Earlier/DisplayGamma.h"
#include "Library/lib_Util/Src/FDebug.h"

using namespace FPixelProc2;

void FPixelProc2::GenerateFinalToneCurve(const ToneSliders& sliders, const FColorFloat& gains,
                                         const FLUTTemplate<const int16_t, FColorInt16>& input,
                                         const FCLUTTemplate<int16_t, FColorInt16>& table, FinalToneLook look) {
    const auto* OutToneLUT = &table;
    F_ASSERT("Library/lib_PixelProc2/Src/ToneLUT/ToneCurve", OutToneLUT->GetSize() >= 65536);
    ToneSliders added;
    // In the order exposure, shadow, contrast, highlight. These are added after limiting, so the
    // sum may pass a slider's own range.
    if (look == FinalToneLook::Lively) added = {0.6, -0.2, 0.4, 0.2};
    if (look == FinalToneLook::BrightLights) added.m_dHighlight = 0.8;
    const double exposure = std::exp2(LimitExposure(sliders.m_dExposure) + added.m_dExposure);
    const double shadow = LimitSlider(sliders.m_dShadow) + added.m_dShadow;
    const double highlight = LimitSlider(sliders.m_dHighlight) + added.m_dHighlight;
    const double contrast = LimitSlider(sliders.m_dContrast) + added.m_dContrast;
    // Contrast -2, 0 and 2 give powers of about 0.64, 1.29 and 1.94.
    const double power = (contrast + 2) / 4 * 1.29125 + 0.64375;

    const FGammaSpec encoding(2);
    const double grey = encoding.GammaCompress(0.18);
    // From linear to linear light. The sliders count in full at black and far above white, and less and less towards
    // the mid grey.
    auto tone = [&](double light) {
        // Written this way round, the test also catches NaN, and it keeps 1 / share below from
        // dividing by zero.
        if (!(light > 0)) return 0.0;
        const double share = encoding.GammaCompress(light) / grey;
        // At half or twice the encoded grey the distance is 0.5, so a quarter of the slider
        // counts.
        const double distance = 1 - std::min(share, 1 / share), slider = share < 1 ? shadow : highlight;
        return encoding.GammaExpand(grey * std::pow(share, power)) * std::exp2(slider * distance * distance);
    };

    // A common factor in the gains scales both means alike and cancels out: gains of 2, 2, 2 act
    // like 1, 1, 1. No gain may be 0.
    const double arithmetic = 0.3 * gains.r + 0.5 * gains.g + 0.2 * gains.b,
                 harmonic = 1 / (0.3 / gains.r + 0.5 / gains.g + 0.2 / gains.b);
    const FColorFloat scale = gains * (exposure / ((arithmetic + harmonic) / 2) / 4096);
    constexpr uint32_t kStep = 32, kLast = 255 * kStep, kNegative = 32768;
    const double scales[] = {scale.r, scale.g, scale.b};
    for (int c = 0; c < 3; ++c) {
        int16_t* entries = table.GetChannel(c);
        double from = 0, to = 0;
        auto sample = [&](uint32_t i) { return tone(input[i] * scales[c]) * 4096; };
        auto entry = [](double value) { return static_cast<int16_t>(CutHalfUp(Limit(value, 0.0, 16384.0))); };
        for (uint32_t i = 0; i < kLast; ++i) {
            // The end of one stretch becomes the start of the next, so the costly curve runs once
            // per 32 entries. Entry 48 lies halfway between the samples at 32 and 64.
            if (i % kStep == 0) from = i ? to : sample(0), to = sample(i + kStep);
            entries[i] = entry(from + (to - from) * (i % kStep) / kStep);
        }
        std::fill(entries + kLast, entries + kNegative, entry(to));
        std::fill(entries + kNegative, entries + table.GetSize(), int16_t{0});
    }
}
