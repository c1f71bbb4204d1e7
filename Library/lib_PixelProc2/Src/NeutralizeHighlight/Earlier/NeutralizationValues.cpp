/*
 * Derives from a neutral colour and the saturation levels where highlights start to fade, where
 * they are neutral and how the neutral colour divides among the channels. BrightestNeutral scales
 * the colour to the levels, the shorter CalculateNeutralizationValues builds its results on that,
 * and the longer one then moves only the start.
 */
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/NeutralizationValues.h"

#include <algorithm>

#include "Library/lib_Util/Src/FDebug.h"

namespace FPixelProc2 {

FColorInt BrightestNeutral(const FColorFloat& neutral, const FColorFloat& levels) {
    const FColorFloat scale = levels / neutral;
    // The smallest scale keeps every channel within its level: neutral (0.5, 1, 0.6) with levels
    // of 1000 gives (500, 1000, 600).
    const FColorFloat brightest = neutral * std::min({scale.r, scale.g, scale.b});
    return IsFinite(brightest) ? FColorInt(brightest) : FColorInt();
}

NeutralizationValues CalculateNeutralizationValues(const FColorFloat& neutral, const FColorInt& saturation) {
    auto beyond = [](int level) { return static_cast<double>(level) + (level >> 3); };
    NeutralizationValues values;
    values.end = BrightestNeutral(neutral, {beyond(saturation.r), beyond(saturation.g), beyond(saturation.b)});
    const FColorFloat end(values.end);
    const double sum = end.r + end.g + end.b;
    if (!(sum > 0)) return {};
    values.share = FColorInt(end * 4096 / sum);
    const int half = std::min({values.end.r, values.end.g, values.end.b}) / 2;
    // One amount comes off all channels, so the way from start to end is equally long in each: an
    // end of (500, 1000, 600) starts at (250, 750, 350).
    values.start = {values.end.r - half, values.end.g - half, values.end.b - half};
    return values;
}

NeutralizationValues CalculateNeutralizationValues(const FColorFloat& neutral, const FColorInt& saturation, float early,
                                                   float late) {
    NeutralizationValues values = CalculateNeutralizationValues(neutral, saturation);
    FColorInt& start = values.start;
    // This can pass the end: 750 becomes 1350 with an end of 1000. The range is then negative, and
    // the row routines change nothing.
    start = FColorInt(FColorFloat(start) * (late < 1 ? 1.6 : 1.8));
    if (early > 1) start = FColorInt(FColorFloat(start) * (early > 2 ? 0.5 : 1 - (early - 1) * 0.5));
    const FColorInt &end = values.end, &share = values.share;
    FDebugPrintf(
        "CalculateNeutralizationValues:\n neut(%g %g %g)\n sat(%d %d %d)\n fix (%d %d %d)\n apr (%d %d %d)\n scal (%g "
        "%g %g)\n",
        neutral.r, neutral.g, neutral.b, saturation.r, saturation.g, saturation.b, start.r, start.g, start.b, end.r,
        end.g, end.b, share.r / 4096.0, share.g / 4096.0, share.b / 4096.0);
    return values;
}

}  // namespace FPixelProc2
