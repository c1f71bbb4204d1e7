/*
 * Changes the local contrast of the image in place and only then lets the cut fetch sharpened
 * parts of it through a function. Sharpening thus reads the picture with its new contrast, while
 * the detail in `sharpL` stays as the caller made it. A cancel is looked for between the steps,
 * and one seen before the cut leaves both outputs untouched.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Zt7Stage3Main.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/LocalContrast/FilterLocalContrast.h"
#include "Library/lib_PixelProc2/Src/LocalContrast/WaveletLocalContrast.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
#include "Library/lib_PixelProc2/Src/Sharpen/Sharpen.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/CutToOutput.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Stage3Settings.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

using Image = FPixmapTemplate<FPixelClass48RGB>;

// The active image with some of its surroundings, for the filter leaves edges out. A binned picture fills only part of
// the map.
Image WithSurroundings(const Image& image, const FRect& active) {
    constexpr int kMargin = 16;
    // An active image that begins at column 10 gets its surroundings from 0, as 10 - 16 lies
    // outside the map; one that begins at column 100 gets them from 84.
    return PartOf(image, {std::max(active.GetLeft() - kMargin, 0), std::max(active.GetTop() - kMargin, 0),
                          std::min(active.GetRight() + kMargin, image.GetCols()),
                          std::min(active.GetBottom() + kMargin, image.GetRows())});
}

void EnhanceLocalContrast(const Image& image, const DevelopJob& job, const Zt7Stage3ProcParams& params) {
    FHiResTimer timer;
    timer.Start();
    MEM_INFO memory = params.m_Scratch;
    const std::vector<LCEData> passes = LocalContrastOf(job, params);
    // LocalContrastOf answers either one pass for the wavelet or two with kernels, so there is
    // always a first and it speaks for all. The second filter pass works on what the first has
    // left in `image`.
    const bool byFilter = !passes.front().m_Kernel.empty();
    for (const LCEData& settings : passes) {
        if (byFilter) {
            FPixelProc2::Zt7LCE(WithSurroundings(image, params.rActiveImage), settings, memory);
        } else {
            FPixelProc2::Zt7LCE_DWT(image, settings, memory);
        }
    }
    FDebugPrintf(byFilter ? "LCE Average Time: %gs\n" : "LCE L*a*b* Time: %gs\n", timer.Elapsed());
}

}  // namespace

void Zt7Stage3Main(FPixmapTemplate<FPixelClass48RGB>& output, FPixmapTemplate<FPixelClass48RGB>& image,
                   const FPixmapTemplate<FPixelClass16SMono>& retinex,
                   FPixmapTemplate<FPixelClass16SMono>& outputRetinex,
                   const FPixmapTemplate<FPixelClass16SMono>& sharpL, const DevelopJob& job,
                   const Zt7Stage3ProcParams& params) {
    constexpr double kDefaultSharpness = 2;  // for the log; the steps have their own
    const double sharpness = job.m_Values.m_dSharpness;
    FDebugPrintf("priProcessZt7Stage3: Default: = %g, Sharpness = %g, Scaled SharpenAmount = %g\n", kDefaultSharpness,
                 sharpness,
                 ComputeSharpenAmount(sharpness, kDefaultSharpness, params.m_dScaleX, params.m_dScaleY,
                                      job.m_Settings.m_eImageSize));
    if (IsStage3Cancelled(job)) return;
    EnhanceLocalContrast(image, job, params);
    if (IsStage3Cancelled(job)) return;
    const SharpData sharpening = SharpeningOf(job, params);
    // Holds references to the settings and pictures of this call, so it must not be kept beyond
    // it.
    const auto writePart = [&](const FRect& part, const Image& target) {
        SharpenZt7(image, sharpL, sharpening, part, target);
    };
    CutToOutput(writePart, retinex, output, outputRetinex, job, params);
}
