/*
 * Runs the second stage on a whole picture: one pass neutralizes highlights, corrects colours and
 * converts to YUV, a median follows, and then, if enabled, the correction of chromatic aberration.
 * Data goes from source to the temporary image and from there to target; the last step takes it to
 * the temporary image once more and back. Threads share the rows of a pass. The two entry points
 * differ in logging, in heeding cancellation and in the reduction handed to the last step.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Zt7Stage2NoiseReduction.h"

#include <algorithm>
#include <vector>

#include "Library/lib_PixelProc2/Src/Color/YuvConversion.h"
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/ChromaticAberration.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/ChromaClip.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/HighlightNeutralization.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/RawColorBlending.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

using Image = FPixmapTemplate<FPixelClassFlt32RGB>;
constexpr char kFile[] = "Library/lib_PixelProc2/Src/Zt7Stage2Process";

void LogParameters(const DevelopJob& job) {
    const RequestSettings& settings = job.m_Settings;
    const FColorFloat &gains = job.m_Capture.m_cfWBGains, &mixing = job.m_Values.m_cfMix;
    FDebugPrintf("Zt7Stage2NoiseReduction(): Using following params: \n");
    FDebugPrintf("stData.m_bReducedRes: %d\n", settings.m_bReducedImageProc);
    FDebugPrintf("stData.m_cfWhiteBalanceGains: [%f %f %f]\n", gains.r, gains.g, gains.b);
    if (settings.m_bBnW) FDebugPrintf("stData.m_cfColorMixing: [%f %f %f]\n", mixing.r, mixing.g, mixing.b);
    // Shown as 0 for composed pictures, because the levels that HighlightLevels picks for them
    // have no blend term.
    FDebugPrintf("stData.m_fHighlightBlend: %f\n", settings.m_bComposed ? 0 : job.m_Values.m_dHighB);
    FDebugPrintf("stData.m_fPGAGain: %f\n", 1.0);  // the preprocessing took the sensor's out
    FDebugPrintf("stData.m_ISOGain: %f\n", ISOGainOf(job));
    FDebugPrintf("stData.m_bHighlightBypass: %f\n", job.m_Values.m_bHPByPass ? 1.0 : 0.0);
}

void Run(const Image& target, const Image& source, const DevelopJob& job, const Zt7Stage2ProcParams& params,
         bool quick) {
    // Both checks come before the median writes to target, so a cancelled run does not get that
    // far. Once the median has begun, the run goes on to its end.
    const auto isCancelled = [&] {
        if (quick || !job.IsCancelled()) return false;
        FDebugPrintf("Zt7Stage2NoiseReduction(): Cancelled.\n");
        return true;
    };
    if (isCancelled()) return;
    const auto rows = static_cast<uint32_t>(source.GetRows());
    const uint32_t threads = NumSysCores();

    // Sized by target but filled by the rows and columns of source, so the two need the same size.
    // The memory is the caller's and must last until the stage is done.
    const Image tempImg(params.m_Scratch.m_pStart, target.GetCols(), target.GetRows());
    // The image must take less than the free memory; an exact fit does not count.
    const void* pTempImg = tempImg.GetBytes() < params.m_Scratch.m_ullFree ? params.m_Scratch.m_pStart : nullptr;
    F_ASSERT(kFile, pTempImg != NULL);

    // All that looks at single pixels happens in one pass. The source may be the temporary image itself.
    FHiResTimer timer;
    timer.Start();
    const HighlightNeutralization highlights(job, params, FSize(source.GetCols(), source.GetRows()));
    const RawColorBlending blending(job, params.m_mtxColor);
    const auto convert = [&](const auto& blend) {  // `blend(colours, x, y)`
        ForRowBands(rows, threads, [&](int first, int last) {
            // Each band has its own list, so threads do not write to a common one, and its memory
            // serves row after row.
            std::vector<int32_t> rebuilt;
            for (int y = first; y <= last; ++y) {
                const bool anyRebuilt = highlights.FindRebuilt(y, rebuilt);
                ForColor8(source.GetRowPtr(y), tempImg.GetRowPtr(y), source.GetCols(), [&](const Color8& color, int x) {
                    // When FindRebuilt returns false, the list may be empty or still hold an
                    // earlier row, so zeros stand in for it.
                    const Int8 lanes = anyRebuilt ? LoadInt8(&rebuilt[x]) : Int8{};
                    return ConvertInDoubles(RGB2YUV<Double4>,
                                            blend(highlights.HighlightNeutralize(color, lanes), x, y));
                });
            }
        });
    };
    if (const auto* divisors = params.m_pDivisorMap) {
        convert([&](const Color8& color, int x, int y) {
            // The number of values left in the row goes along, as the last group can have fewer
            // than eight.
            return blending.RawBlendColorDQ(color, LoadFloat8(&divisors->GetRowPtr(y)[x].v, divisors->GetCols() - x));
        });
    } else {
        convert([&](const Color8& color, int, int) { return blending.RawBlendColorDQ(color); });
    }
    FDebugPrintf("RawBlendingColorDQ() Threaded Time: %gs\n", timer.Elapsed());
    if (isCancelled()) return;

    timer.Clear();
    timer.Start();
    // Has to wait for the whole first pass, because a median reads neighbours, and those may lie
    // in another thread's band.
    ForRowBands(rows, threads, [&](int first, int last) { YUVMedian(target, tempImg, first, last); });
    FDebugPrintf("XDoYUVMedian() Threaded Time: %gs\n", timer.Elapsed());

    if (!params.m_CACorrection.m_bEnabled) return;
    // The correction reads target, so its output goes to the temporary image, whose contents are
    // no longer needed after the median. The copy below brings the result to where the caller
    // expects it.
    FPixelProc2::CACorrectionTransformZt7(tempImg, target, job, params.m_CACorrection,
                                          quick ? 1 : job.m_Geometry.m_uiISOReduction);
    ForRowBands(rows, threads, [&](int first, int last) {
        for (int y = first; y <= last; ++y) std::copy_n(tempImg.GetRowPtr(y), target.GetCols(), target.GetRowPtr(y));
    });
}

}  // namespace

void Zt7Stage2NoiseReduction(const Image& target, const Image& source, const DevelopJob& job,
                             const Zt7Stage2ProcParams& params) {
    LogParameters(job);
    Run(target, source, job, params, false);
}

void Zt7Stage2NoiseReductionQuickDis(const Image& target, const Image& source, const DevelopJob& job,
                                     const Zt7Stage2ProcParams& params) {
    Run(target, source, job, params, true);
}
