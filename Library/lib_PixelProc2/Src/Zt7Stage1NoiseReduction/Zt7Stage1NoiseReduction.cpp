/*
 * Reduces noise in a picture by filtering it at full size and again at half size, then blending
 * both results into the output. Zt7Stage1NoiseReduction picks the filter by how the picture came
 * about and hands it as a callable to RunPasses, which owns the order of steps, the scratch maps
 * and the checks for cancelling. Pictures that aren't composed go through ReduceAsOneFrame, which
 * adds smoothing of flat places at high ISO and chooses the blend. A reduced picture skips the
 * half size and the blend.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Zt7Stage1NoiseReduction.h"

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/GhostColorRemoval.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/ImageBlending.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/LocalMean.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/NoMemory.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Passes.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Resampling.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/UVPrefilter.h"
#include "Library/lib_Util/Src/FDebug.h"

using namespace FPixelProc2;
using Picture = FPixmapTemplate<FPixelClassFlt32RGB>;

namespace {

constexpr FColorFloat kNoGains(1);

// A long exposure has so much noise that the fine picture never stands alone.
float LeastCoarsePart(const Zt7Stage1ProcParams& params) {
    // Only the blends that take a least part call this, so neither the strength nor the message
    // plays a part in BlendByTexture.
    if (params.m_Score.m_fStrength > 0) FDebugPrintf("Zt7Stage1NoiseReduction(): Long Exposure NR enabled\n");
    return params.m_Score.m_fStrength;
}

// Runs `reduce(target, source, pass, memory)` at one or both sizes and `blend(fine, coarse)`, which writes the output.
template <class Reduce, class Blend>
void RunPasses(const Picture& out, const Picture& in, const DevelopJob& job, const Zt7Stage1ProcParams& params,
               const Reduce& reduce, const Blend& blend) {
    FDebugPrintf("Zt7Stage1NoiseReduction(): Using following params: \n");
    for (int i = 0; i < 3; ++i)
        FDebugPrintf("stData.m_fBFNoiseScaling[%d]: %f\n", i,
                     static_cast<double>(params.m_Score.m_afBFNoiseScaling[i]));
    FDebugPrintf("stData.m_NoiseParams.m_fPGAGain: %f\n", 1.0);  // preprocessed pictures are free of it
    FDebugPrintf("stData.m_fReduction: %f\n", static_cast<double>(params.m_fReduction));

    if (job.IsCancelled()) return;
    MEM_INFO memory = params.m_Scratch;
    if (job.m_Settings.m_bReducedImageProc) {
        // With a single pass there is nothing to blend, so the filter writes straight to the
        // output.
        reduce(out, in, SetUpPass(job, params, 0), memory);
    } else {
        Scratch scratch(memory);
        // The fine result needs a map of its own, because the coarse pass and the blend still read
        // `in`. The output stays untouched until `blend`, also if memory runs out or the job is
        // cancelled before.
        auto fine = scratch.CarveMap<FPixelClassFlt32RGB>(in.GetCols(), in.GetRows(), kStage1NoMemory);
        reduce(fine, in, SetUpPass(job, params, 0), memory);
        if (job.IsCancelled()) return;
        const FSize half = HalfSizeOf(in);
        // Carved only now, so that the filter of the fine pass didn't have to share the scratch
        // memory with the half-size maps.
        auto source = scratch.CarveMap<FPixelClassFlt32RGB>(half.GetCols(), half.GetRows(), kStage1NoMemory);
        auto coarse = scratch.CarveMap<FPixelClassFlt32RGB>(half.GetCols(), half.GetRows(), kStage1NoMemory);
        // Made from the input and not from the fine result, so the coarse pass doesn't depend on
        // what the first one took away.
        ResampleImage(source, in, kHalfSize);
        reduce(coarse, source, SetUpPass(job, params, 1), memory);
        if (!job.IsCancelled()) blend(fine, coarse);
    }
    // Works on the finished output in place and therefore has to come last.
    if (!job.IsCancelled()) Zt7GhostColorRemovalStage1(out, job, params);
}

// Averages colours that differ by noise, in the white balance of sunlight.
void AverageColors(const Picture& target, const Picture& source, const Pass& pass, const FColorFloat& gains,
                   MEM_INFO& memory) {
    Scratch scratch(memory);
    auto guide = scratch.CarveMap<FPixelClassFlt32RGB>(source.GetCols(), source.GetRows(), kStage1NoMemory);
    auto marks = scratch.CarveMap<FPixelClass8Mono>(source.GetCols(), source.GetRows(), kStage1NoMemory);
    // The noise has to be that of the balanced colours, so it is made from the same gains that
    // both filters below get.
    const SensorNoise noise = pass.BalancedNoise(gains);
    UV_ImageFilter(guide, marks, source, FColorFloat32(gains), noise);
    // Reads the guide and the marks and no longer the source, so UV_ImageFilter has to run before.
    BilateralFilterRGBZt7UVPrefilter(target, guide, marks, noise, FColorFloat32(gains), pass.filter);
}

void SmoothFlatPlaces(const Picture& target, const Picture& source, const Pass& pass, MEM_INFO& memory) {
    Scratch scratch(memory);
    auto edges = scratch.CarveMap<FPixelClassFlt32Mono>(source.GetCols(), source.GetRows(), kStage1NoMemory);
    // Edges are looked for in the unfiltered source, as `pass.noise` describes its noise and not
    // what is left in the target. The mean then changes the target in place.
    Zt7CreateEdgeMap(edges, source, pass.noise, kFlatWindow, kFlatNoise);
    LocalMean(target, edges, kFlatReach);
}

// `average(target, source, pass, memory)` is the bilateral filter; `lights` may be null (as in ImageBlending.h).
template <class Average>
void ReduceAsOneFrame(const Picture& out, const Picture& in, const DevelopJob& job, const Zt7Stage1ProcParams& params,
                      const FColorFloat32* lights, const Average& average) {
    const bool highISO = IsHighISO(job);
    auto reduce = [&](const Picture& target, const Picture& source, const Pass& pass, MEM_INFO& memory) {
        average(target, source, pass, memory);
        // Needs the averaged target, so it comes second, and is skipped when the average may have
        // been broken off.
        if (highISO && !job.IsCancelled()) SmoothFlatPlaces(target, source, pass, memory);
    };
    auto blend = [&](const Picture& fine, const Picture& coarse) {
        // At high ISO neither the texture of `in` nor `lights` is used; the least coarse part
        // decides instead, with 1 where compositions pass their level value.
        if (!highISO) return BlendByTexture(out, fine, coarse, in, lights);
        BlendImages(out, fine, coarse, LeastCoarsePart(params), 1);
    };
    RunPasses(out, in, job, params, reduce, blend);
}

}  // namespace

void Zt7Stage1NoiseReduction(const Picture& out, const Picture& in, const DevelopJob& job,
                             const Zt7Stage1ProcParams& params) {
    // A composition is asked for first, so it gets this filter even if m_bComposedNoise is set as
    // well.
    if (job.m_Settings.m_bComposed) {
        // Worked out once for both passes; the lambdas hold references, which is fine as RunPasses
        // calls them before it returns.
        const PresentFrames frames = CalculateVarCurrent(job.m_Frames);
        auto reduce = [&](const Picture& target, const Picture& source, const Pass& pass, MEM_INFO&) {
            BilateralFilterRGBZt7(target, source, pass.noise, frames, pass.filter);
        };
        auto blend = [&](const Picture& fine, const Picture& coarse) {
            BlendImages(out, fine, coarse, LeastCoarsePart(params), params.m_Score.m_fLevelValue);
        };
        RunPasses(out, in, job, params, reduce, blend);
    } else if (job.m_bComposedNoise) {
        const PixAdaptLUT factors = MakeComposedNoiseAdaptLUT();
        auto average = [&](const Picture& target, const Picture& source, const Pass& pass, MEM_INFO&) {
            // The pass is const, so the table of factors is set in a copy of its filter. The copy
            // only points to `factors`, which has to live until both passes are done.
            BFData filter = pass.filter;
            filter.m_pNoiseAdaptLUT = &factors;
            BilateralFilterRGBZt7(target, source, SensorNoise{pass.noise, pass.darkest}, filter);
        };
        ReduceAsOneFrame(out, in, job, params, nullptr, average);
    } else {
        // A copy, since ValidateWBGain gets a pointer to the gains and the job must stay as it is.
        FColorFloat gains = job.m_Capture.m_cfSunlightWBGains;
        ValidateWBGain(&gains, &kNoGains);
        auto average = [&](const Picture& target, const Picture& source, const Pass& pass, MEM_INFO& memory) {
            AverageColors(target, source, pass, gains, memory);
        };
        ReduceAsOneFrame(out, in, job, params, &params.m_cfUnitColor, average);
    }
}
