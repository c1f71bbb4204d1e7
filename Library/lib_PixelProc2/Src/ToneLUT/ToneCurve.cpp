/*
 * Builds the tone table by way of a temporary curve of floats, one per input value. The two public
 * functions turn the sliders into a logistic's shape and the input that counts as white.
 * FillToneCurve computes the logistic, bends it for monochrome pictures, smooths it, stretches it
 * to 0 to 1 and decodes it to linear light. FillTable then scales and rounds it into the first
 * channel and copies that to the others. This order matters, since smoothing also rounds off the
 * kinks that bending leaves.
 */
#include "Library/lib_PixelProc2/Src/ToneLUT/ToneCurve.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/ToneLUT/BezierCurve.h"
#include "Library/lib_PixelProc2/Src/ToneLUT/TransferCurve.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Util/Src/FDebug.h"

using namespace FPixelProc2;

namespace {

// Sets every value on all cores: the curves take several powers for each.
template <class Function>
void ForEachValue(std::vector<float>& curve, const Function& function) {
    // The function gets an index and the old value and returns the new one. Bands run at the same
    // time, so it must not read other entries of the curve.
    ForRowBands(static_cast<uint32_t>(curve.size()), NumSysCores(), [&](int first, int last) {
        for (int i = first; i <= last; ++i) {
            float& value = curve[static_cast<size_t>(i)];
            value = static_cast<float>(function(i, value));
        }
    });
}

// Shadows and highlights of monochrome pictures: parts of the curve that a power bends.
struct MonochromeBend {
    // For both powers, below 1 lifts the part and above 1 lowers it.
    double m_dShadowPower;
    double m_dHighlightPower;
    double m_dShadowsEnd;  // parts of the curve's height
    double m_dHighlightsBegin;
    bool m_bFromBlack;  // the height counts from the first value, else from 0
};

void BendPart(std::vector<float>& curve, size_t first, size_t last, double power) {
    // Both ends of the part stay where they are, as shares of 0 and 1 survive any positive power.
    // A flat part is left alone, because its height would be a divisor. Values inside must not
    // fall below the first, or the power would give NaN.
    const double low = curve[first], height = curve[last] - low;
    if (power == 1 || height <= 0) return;
    for (size_t i = first; i <= last; ++i)
        curve[i] = static_cast<float>(low + height * std::pow((curve[i] - low) / height, power));
}

void Bend(std::vector<float>& curve, const MonochromeBend& bend) {
    const double foot = bend.m_bFromBlack ? curve.front() : 0, height = curve.back() - foot;
    // The binary search needs a rising curve. Bending the shadows keeps the order, so the search
    // for the highlights still works afterwards.
    auto firstFrom = [&](double part) {
        return static_cast<size_t>(std::lower_bound(curve.begin(), curve.end(), foot + part * height) - curve.begin());
    };
    BendPart(curve, 0, firstFrom(bend.m_dShadowsEnd), bend.m_dShadowPower);
    // Steps one value back, to the last one below the threshold, but not before the start of the
    // curve.
    BendPart(curve, std::max<size_t>(firstFrom(bend.m_dHighlightsBegin), 1) - 1, curve.size() - 1,
             bend.m_dHighlightPower);
}

// Draws the part up to `extent` anew, as one Bezier curve that every 200th value attracts.
void Smooth(std::vector<float>& curve, double extent) {
    constexpr size_t kStep = 4, kControlStep = 50 * kStep;
    std::vector<float> control;
    // With an extent of 16384 this takes 82 values, at 0 to 16200; the push below adds the one at
    // 16384, where the Bezier curve then ends.
    for (size_t i = 0; i <= static_cast<size_t>(extent / kControlStep); ++i) control.push_back(curve[i * kControlStep]);
    const int last = static_cast<int>(extent / kStep);
    control.push_back(curve[static_cast<size_t>(last) * kStep]);
    std::vector<float> points = GetBezierCurve(control, last + 1, extent / kStep);
    // Beyond the extent, every fourth value is taken as it is, which happens when lights reach
    // further than white.
    for (size_t i = points.size() * kStep; i < curve.size(); i += kStep) points.push_back(curve[i]);

    // Sets the entries from the last point on; the loop overwrites those before it with straight
    // lines.
    std::fill(curve.begin(), curve.end(), points.back());
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const float step = (points[i + 1] - points[i]) / kStep;
        for (size_t k = 0; k < kStep; ++k) curve[i * kStep + k] = points[i] + static_cast<float>(k) * step;
    }
}

// The camera's film curve for inputs 0 to `last`, in linear light: a logistic of the encoded input, with another
// steepness above the break. `white` is the input that is white at this exposure.
std::vector<float> FillToneCurve(const ToneParams& shape, double white, double extent, int last,
                                 const MonochromeBend* bend) {
    auto logistic = [&](double x, double steepness) {
        // Runs from the start parameter at input 0 to the end parameter at white. With -1.17 and
        // 1.55 it crosses 0, where the logistic is 0.5, at an encoded input of 0.43.
        const double argument =
            std::pow(x, 1 / shape.m_fTCGamma) * (shape.m_fTCFEnd - shape.m_fTCFStart) + shape.m_fTCFStart;
        return 1 / (1 + std::exp(-steepness * argument));
    };
    std::vector<float> curve(static_cast<size_t>(last) + 1);
    // A break of 1 or more is put behind the last input, so the second steepness is never used.
    // Otherwise it is at least 1, which leaves input 0 to the first.
    const double breakAt = shape.m_fTCBreak < 1 ? std::max(std::ceil(shape.m_fTCBreak * white), 1.0) : last + 1.0;
    // Added to the second logistic so that the curve doesn't jump at the break.
    const double joint =
        logistic(breakAt / white, shape.m_fTCFSteepness) - logistic(breakAt / white, shape.m_fTCFSteepness2);
    ForEachValue(curve, [&](int i, float) {
        return i < breakAt ? logistic(i / white, shape.m_fTCFSteepness)
                           : logistic(i / white, shape.m_fTCFSteepness2) + joint;
    });
    if (bend) Bend(curve, *bend);
    Smooth(curve, extent);

    // Read before the loop, which overwrites both ends of the curve. The curve must not be flat,
    // since its height is the divisor.
    const float black = curve.front(), height = curve.back() - black;
    ForEachValue(curve, [&](int, float value) { return RemoveSRGBGamma3((value - black) / height); });
    return curve;
}

// Entries behind the curve repeat its end.
void FillTable(const std::vector<float>& curve, int count, double scale, unsigned int bits, const ToneLUT& table) {
    const double most = (1 << bits) - 1;
    scale *= most;
    FDebugPrintf("FPixelProc2::GenerateZt6ToneCurve: fScale = %g\n", scale);
    uint16_t* entries = table.GetChannel(0);
    uint16_t value = 0;
    for (int i = 0; i < count; ++i) {
        value = static_cast<uint16_t>(Limit(curve[static_cast<size_t>(i)] * scale + 0.5, 0.0, most));
        // Values beyond the table land on the mask's entry, which so ends up with the last of
        // them.
        entries[std::min(static_cast<uint32_t>(i), table.GetMask())] = value;
    }
    if (static_cast<uint32_t>(count) < table.GetSize()) std::fill(entries + count, entries + table.GetSize(), value);
    for (int c = 1; c < 3; ++c) std::copy_n(entries, table.GetSize(), table.GetChannel(c));
}

void CheckSize(const ToneLUT& table, double fPixelSaturation) {
    const uint32_t uiLUTSize = table.GetSize();
    F_ASSERT("Library/lib_PixelProc2/Src/ToneLUT/ToneCurve", uiLUTSize > fPixelSaturation);
}

// Colour pictures have their shadows and highlights moved by the ends of the logistic.
void MoveEnds(ToneParams& shape, double shadow, double highlight) {
    // Callers pass the shadow slider negated: at slider 2 a start of -1.17 moves to about -0.98,
    // closer to the middle of the logistic.
    shape.m_fTCFStart *= std::exp2(shadow / 8);
    shape.m_fTCFEnd *= std::exp2(highlight / 8);
}

}  // namespace

void FPixelProc2::GenerateZt6ToneCurve(double saturation, const ToneParams& params, const ToneSliders& sliders,
                                       unsigned int bits, const ToneLUT& table, bool monochrome) {
    CheckSize(table, saturation);
    const double shadow = LimitSlider(-sliders.m_dShadow), highlight = LimitSlider(sliders.m_dHighlight);
    // Highlights are lowered more gently than lifted: slider 1 gives a power of 0.25, slider -1
    // one of about 1.41.
    const MonochromeBend bend = {std::exp2(2 * shadow), std::exp2(-2 * (highlight < 0 ? highlight / 4 : highlight)),
                                 0.25, 0.75, false};
    ToneParams shape = params;
    if (monochrome) {
        shape.m_fTCFStart = -1.17, shape.m_fTCFEnd = 1.55;
        shape.m_fTCFSteepness = 3.25, shape.m_fTCFSteepness2 = 2.46;
    } else {
        MoveEnds(shape, shadow, highlight);
    }
    // Contrast 2 doubles both steepnesses and -2 halves them.
    const double steeper = std::exp2(LimitSlider(sliders.m_dContrast) / 2);
    shape.m_fTCFSteepness *= steeper, shape.m_fTCFSteepness2 *= steeper;

    // One step more exposure halves the input that is white. The curve covers at least 16384
    // inputs, and more where low exposure moves white beyond that.
    const double white = saturation * std::exp2(-LimitExposure(sliders.m_dExposure)), extent = std::max(white, 16384.0);
    const int last = static_cast<int>(extent);
    FillTable(FillToneCurve(shape, white, extent, last, monochrome ? &bend : nullptr), last, params.m_fTCScale, bits,
              table);
}

void FPixelProc2::GenerateZt6ToneCurveDRX(double saturation, double range, const ToneParams& params,
                                          const ToneSliders& sliders, unsigned int bits, const ToneLUT& table,
                                          bool monochrome) {
    CheckSize(table, saturation);
    const double shadow = LimitSlider(-sliders.m_dShadow), highlight = LimitSlider(sliders.m_dHighlight);
    // Applied to the negated shadow slider as well, so shadows are lifted more gently than
    // lowered: slider 1 gives a power of about 0.71, slider -1 one of 2.
    auto softer = [](double amount) { return amount > 0 ? amount / 2 : amount / 4; };
    const MonochromeBend bend = {std::exp2(2 * softer(shadow)), std::exp2(-2 * softer(highlight)), 0.2, 0.65, true};
    ToneParams shape = params;
    shape.m_fTCFStart = -1.17, shape.m_fTCFEnd = 2.85;
    if (!monochrome) MoveEnds(shape, shadow, highlight);
    // With both steepnesses equal the joint is 0, so the break parameter has no effect here.
    shape.m_fTCFSteepness = shape.m_fTCFSteepness2 = std::exp2(LimitSlider(sliders.m_dContrast));
    shape.m_fTCGamma = 1;

    // It takes 1.5 on the slider to halve the white input, against 1 in the function above.
    const double exposure = std::exp2(LimitExposure(sliders.m_dExposure) / -1.5);
    const double white = saturation * exposure, extent = std::max(white, 16384.0);
    // Limiting the range bounds the curve's length. It must still reach the extent, because Smooth
    // reads values up to there.
    const int last = static_cast<int>(std::max(extent, Limit(range, 0.0, 65536.0) * exposure));
    // Cut to the table's size, so lights beyond it are dropped instead of being written over the
    // last entry.
    FillTable(FillToneCurve(shape, white, extent, last, monochrome ? &bend : nullptr),
              std::min(last, static_cast<int>(table.GetSize())), params.m_fTCScale, bits, table);
}
