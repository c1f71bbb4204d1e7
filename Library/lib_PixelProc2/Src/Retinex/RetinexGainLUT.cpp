/*
 * Computes both halves of the gain table in parallel, a gain and its reciprocal for each distance
 * from 0, along a tanh curve that levels off. Afterwards the flat ends of both halves are
 * overwritten with one value each.
 */
#include "Library/lib_PixelProc2/Src/Retinex/RetinexGainLUT.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"

void FPixelProc2::GenerateRetinexGainLUT(const FLUTTemplate<int32_t, FColorInt>& table, double strength, int unity) {
    if (table.GetSize() != 0x10000)
        AssertError("Library/lib_PixelProc2/Src/Retinex/RetinexGainLUT", __LINE__, "pGainLUT->GetSize() == 0x10000", 0,
                    0);
    int32_t* gains = table.GetData();
    const double reach = 1.33 * strength;
    if (reach == 0) return std::fill(gains, gains + 0x10000, unity);

    int32_t* opposite = gains + 0x10000;  // -1 for 1
    const double knee = 1024 * std::pow(std::abs(reach) + 0.0625, 0.25);
    gains[0] = unity;
    ForRowBands(0x8000, NumSysCores(), [&](int first, int last) {
        for (int i = std::max(first, 1); i <= last; ++i) {
            const double gain = std::exp(std::tanh(i / knee) * reach);
            gains[i] = std::max(CutHalfUp(gain * unity), 1);
            opposite[-i] = std::max(CutHalfUp(unity / gain), 1);
        }
    });
    // Rounding must not lead beyond the limit.
    const int limit = std::max(static_cast<int>(std::exp(std::abs(reach)) * unity), 1);
    // The limit is cut off while the gains are rounded: with strength 1 and unity 1024 it is 3871,
    // yet 3871.8 rounds to 3872. From the first entry that meets it, both halves stay constant.
    // The second fill also sets entry 0x8000, which the loop doesn't reach.
    int last = 1;
    while (last < 0x7FFF && gains[last] != limit && opposite[-last] != limit) ++last;
    std::fill(gains + last, gains + 0x8000, gains[last]);
    std::fill(gains + 0x8000, opposite - last, opposite[-last]);
}
