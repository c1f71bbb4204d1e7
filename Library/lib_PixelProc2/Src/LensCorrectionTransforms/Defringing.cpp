/*
 * Pulls the darker channels of a pixel up towards its brightest one when its hue lies near one of
 * two fringe hues. Each setting becomes a weight over the hue circle, which runs from 0 to 1, and
 * the larger of the two weights decides, so overlapping fringes don't add up. Rows are worked in
 * parallel bands, and each pixel is read whole before it is written, which lets input and output
 * be the same map.
 */
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/Defringing.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

using namespace FPixelProc2;

namespace {

// Colour to take from a pixel by its hue: most at that of the fringe, none from `reach` on.
struct Fringe {
    double m_dHue = 0;
    double m_dReach = 1;
    double m_dStrength = 0;

    // The reach grows with the fuzziness: 0.5 and a width of 0.2 give (0.75 + 0.25) * 0.2 = 0.2 of
    // the circle, and a fuzziness of 0 still gives 0.05. A fringe that isn't enabled gets strength
    // 0, so its weight is 0 for every hue.
    Fringe(const DefringeData& data, double hue, double width)
        : m_dHue(hue),
          m_dReach(std::min(0.99, (1.5 * data.fuzziness + 0.25) * width)),
          m_dStrength(data.enable == 1 ? Limit(data.saturation, 0.0, 1.0) : 0) {}
    double Weight(double hue) const {
        // Hue is a circle, so the distance is also taken one turn either way: 0.95 and 0.05 are
        // 0.1 apart, not 0.9.
        const double apart = std::abs(hue - m_dHue);
        const double distance = std::min({apart, std::abs(hue - 1 - m_dHue), std::abs(hue + 1 - m_dHue)});
        return (1 - std::min(distance, m_dReach) / m_dReach) * m_dStrength;
    }
};

}  // namespace

template <class Pixel>
void FPixelProc2::Defringing(const FPixmapTemplate<Pixel>& output, const FPixmapTemplate<Pixel>& input,
                             const DefringeData& green, const DefringeData& magenta) {
    FHiResTimer timer;
    timer.Start();
    // The sum may pass 1; Weight still finds the distance because it compares one turn further
    // too.
    const double magentaHue = magenta.hue + 0.5;
    if (green.enable == 1)
        FDebugPrintf("Defringe: Green: H = %f, Sat = %f, Fuzziness = %f\n", green.hue, green.saturation,
                     green.fuzziness);
    if (magenta.enable == 1)
        FDebugPrintf("Defringe: Magenta: H = %f, Sat = %f, Fuzziness = %f\n", magentaHue, magenta.saturation,
                     magenta.fuzziness);
    const Fringe first(green, green.hue, 0.2), second(magenta, magentaHue, 0.15);

    ForRowBands(static_cast<uint32_t>(input.GetRows()), NumSysCores(), [&](int firstRow, int lastRow) {
        for (int y = firstRow; y <= lastRow; ++y) {
            const Pixel* in = input.GetRowPtr(y);
            Pixel* out = output.GetRowPtr(y);
            for (int x = 0; x < input.GetCols(); ++x) {
                const int r = in[x].r, g = in[x].g, b = in[x].b, most = std::max({r, g, b});
                const double range = most - std::min({r, g, b});
                // Grey pixels count as hue 0, but as all their channels equal the brightest there
                // is nothing to pull.
                double hue = 0;
                if (range > 0) {
                    // Each brightest channel owns two sixths of the circle. Red's would begin
                    // below 0, hence the 6: (100, 0, 50) gives -0.5 + 6 = 5.5, and so a hue of
                    // 0.917.
                    hue = r == most   ? (g - b) / range + (g < b ? 6 : 0)
                          : g == most ? (b - r) / range + 2
                                      : (r - g) / range + 4;
                    hue /= 6;
                }
                const double keep = 1 - std::max(first.Weight(hue), second.Weight(hue));
                auto pale = [&](int channel) {
                    // With a brightest channel of 1000 and `keep` at 0.5, a channel of 400 becomes
                    // 1000 - 600 * 0.5 = 700. At 0 the pixel turns grey at its brightest value.
                    return static_cast<typename Pixel::Sample>(most - (most - channel) * keep);
                };
                out[x].r = pale(r), out[x].g = pale(g), out[x].b = pale(b);
            }
        }
    });
    FDebugPrintf("Defringe() - Time: %gs\n", timer.Elapsed());
}
template void FPixelProc2::Defringing(const FPixmapTemplate<FPixelClass48RGB>&,
                                      const FPixmapTemplate<FPixelClass48RGB>&, const DefringeData&,
                                      const DefringeData&);
template void FPixelProc2::Defringing(const FPixmapTemplate<FPixelClass48SRGB>&,
                                      const FPixmapTemplate<FPixelClass48SRGB>&, const DefringeData&,
                                      const DefringeData&);
