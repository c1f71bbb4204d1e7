/*
 * Joins the blue plane with the colours of stages 1 and 2 into a 48-bit picture and a plane of
 * sharp detail. The blue plane loses its outliers and is filtered into a ratio, which a kernel
 * then combines with the colours: directly if they have the same size, otherwise while enlarging
 * them along a guide picture. From ratio and colours comes the sharp detail, and a last kernel
 * applies the residual. Stage2B::Run holds this order, and the other methods supply it with
 * buffers.
 */
#include <algorithm>
#include <iterator>

#include "Library/lib_OpenCLApp/Src/GPUNoise.h"
#include "Library/lib_OpenCLApp/Src/GPUStages.h"
#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"
#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BilateralFilterMono.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BlueDenoising.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/LumaResidual.h"

namespace {

using BluePlane = FPixmapTemplate<FPixelClassFlt32Mono>;
using ColorImage = FPixmapTemplate<FPixelClassFlt32RGB>;

// Made for a single call: it keeps references to job and params, which have to outlive it, and the
// size of the output for its kernels.
class Stage2B {
public:
    Stage2B(OpenCLApp& app, const DevelopJob& job, const Zt7Stage2BProcParams& params, const FSize& size)
        : m_Stage(app, job.m_Settings.m_bComposed ? "PNK2B_D" : "PNK2B"),
          m_Job(job),
          m_Params(params),
          m_bComposed(job.m_Settings.m_bComposed),
          m_Noise(GPUNoise(m_bComposed ? FPixelProc2::kComposedBluePlaneNoise : FPixelProc2::kBluePlaneNoise)),
          m_bLow(job.m_Settings.IsLow()),
          m_bSameSize(job.m_Settings.m_bReducedImageProc || m_bLow),
          m_szImage(size) {}

    GPUStage2BResult Run(GPUBuffer stage1, GPUBuffer stage2, const ColorImage& preprocessed,
                         const BluePlane& blue) const;

private:
    GPUBuffer RemoveOutliers(const BluePlane& blue) const;
    GPUBuffer FilterLuma(const GPUBuffer& blue) const;
    GPUBuffer CreateSatMapUp() const;

    // For a picture of the output's size.
    template <class Pixel>
    GPUBuffer Create(const char* kernel, const char* name) const {
        return m_Stage.Create<Pixel>(kernel, name, m_szImage);
    }
    template <class Pixel, class Source>
    GPUBuffer CreateResized(const char* kernel, const char* name, const FPixmapTemplate<Source>& source,
                            bool antiAlias) const;
    template <class... Args>
    void RunKernel(const char* kernel, const Args&... args) const {
        m_Stage.Run(kernel, m_szImage, args...);
    }

    const GPUStage m_Stage;
    const DevelopJob& m_Job;
    const Zt7Stage2BProcParams& m_Params;
    // Members are initialized in the order of their declaration: m_Noise reads m_bComposed, and
    // m_bSameSize reads m_bLow, so these two have to stay ahead of them.
    const bool m_bComposed;
    const GPUFloats<4> m_Noise;  // of the blue plane
    const bool m_bLow;
    const bool m_bSameSize;  // of colours and blue plane
    const FSize m_szImage;
};

// Takes both colour buffers by value, so that it owns them and can release them halfway.
GPUStage2BResult Stage2B::Run(GPUBuffer stage1, GPUBuffer stage2, const ColorImage& preprocessed,
                              const BluePlane& plane) const {
    GPUBuffer blue = RemoveOutliers(plane);
    const GPUBuffer ratio = FilterLuma(blue);  // the clean plane first, then how much brighter it is than the colours
    const float signalMax = m_Job.GetSaturationLevel();
    GPUStage2BResult result;
    if (m_bSameSize) {
        const char* const kernel = "CreateLumaResidLowRes";
        result.color = Create<FPixelClass48RGB>(kernel, "clMemStage2BColor");
        if (m_bComposed)
            RunKernel(kernel, result.color, ratio, stage1, stage2, signalMax);
        else
            RunKernel(kernel, result.color, ratio, stage1, stage2);
    } else {
        const char* const kernel = m_bComposed ? "BilateralUpsamplingWFA" : "BilateralUpsampling";
        // Resized on the processor to the output's size. It is local to this branch, so its memory
        // is free again before the next kernels need theirs.
        const GPUBuffer guide = CreateResized<FPixelClass48RGB>(kernel, "clMemImg444", preprocessed, true);
        result.color = Create<FPixelClass48RGB>(kernel, "clMemStage2BColor");
        // The last argument depends on the program: the composed kernel takes the saturation
        // level, the other one a value from the profile.
        if (m_bComposed)
            RunKernel(kernel, result.color, guide, blue, ratio, stage1, stage2, signalMax);
        else
            RunKernel(kernel, result.color, guide, blue, ratio, stage1, stage2,
                      m_Job.m_pProfile->levelAdaptiveResidual);
    }
    // The kernels above have finished, since Run waits for them. ratio is left out because both
    // kernels below still take it.
    for (GPUBuffer* done : {&blue, &stage1, &stage2}) *done = {};  // makes room on the device

    result.sharpL = Create<FPixelClass16SMono>("CreateSharpL", "clMemStage2BLuma");
    // The last argument is true only for a picture that is not composed and has an ISO reduction
    // of 2 or more.
    const SharpL detail(m_Job.m_Capture.m_fISOGain, m_Params.m_fResidualLevel,
                        !m_bComposed && m_Job.m_Geometry.m_uiISOReduction >= 2);
    RunKernel("CreateSharpL", result.sharpL, ratio, result.color, detail.threshold, detail.most, detail.mostByLuma,
              detail.scale);
    // Needs sharpL, so it comes after CreateSharpL, which in turn takes the colours as they are
    // before this step. The saturation map may be an empty buffer.
    RunKernel("ApplyResidual", result.color, ratio, CreateSatMapUp(), result.sharpL,
              GetResidualStrength(m_Job, m_Params), static_cast<float>(m_Job.m_Values.m_dHighB));
    return result;
}

// The plane without single outliers. Files of low resolution are left as they are.
GPUBuffer Stage2B::RemoveOutliers(const BluePlane& plane) const {
    const char* const kernel = "BlueOutlierRemoval";
    GPUBuffer original = m_Stage.Create(kernel, "clMemLumaOri", plane);
    // The uploaded plane itself is returned, so no second buffer is created.
    if (m_bLow) return original;
    GPUBuffer clean = Create<FPixelClassFlt32Mono>(kernel, "clMemBlueOutlierRemoval");
    RunKernel(kernel, clean, original, m_Noise);
    return clean;
}

// Returns a new buffer and leaves the choice of kernel to m_bComposed: the composed one gets a
// single strength and the frames, the other one a table of amounts by level.
GPUBuffer Stage2B::FilterLuma(const GPUBuffer& blue) const {
    using Filter = BilateralFilterMonoZt7;
    const char* const kernel = m_bComposed ? "BilateralFilterLumaWFA" : "BilateralFilterLuma";
    const int32_t radius = m_Job.m_Settings.m_bReducedImageProc ? 2 : 5;
    // A noise scaling of 2 gives a precision of 0.5. Below an ISO reduction of 2 the scaling must
    // not be 0.
    const float precision = m_Job.m_Geometry.m_uiISOReduction >= 2 ? 1 : 1 / m_Params.m_fNoiseScaling;
    GPUBuffer filtered = Create<FPixelClassFlt32Mono>(kernel, "clMemBilateralFiltered");
    if (m_bComposed) {
        RunKernel(kernel, filtered, blue, radius, m_Noise, precision, Filter::kComposedBoost, Filter::kMostDifference,
                  m_Params.m_fLumaNRstrength, GPUFrames(m_Job.m_Frames));
        return filtered;
    }
    GPUFloats<std::size(kLevelSteps)> amounts;
    // transform does not check for room: GetBlendAmounts may give no more values than kLevelSteps
    // has entries. The cast makes them floats, as the buffer is uploaded byte for byte.
    std::ranges::transform(GetBlendAmounts(m_Job, m_Params), amounts.begin(),
                           [](double amount) { return static_cast<float>(amount); });
    // Both tables have the same number of entries, so one count does for the two. sizeof gives the
    // bytes of the whole array, amounts.size() the number of entries.
    RunKernel(kernel, filtered, blue, m_Stage.Create(kernel, "clMemStage2B_sig", kLevelSteps, sizeof kLevelSteps),
              m_Stage.Create(kernel, "clMemStage2B_pnts", amounts.data(), sizeof amounts),
              static_cast<int32_t>(amounts.size()), radius, m_Noise, precision, Filter::kMostBoost, Filter::kBoostPower,
              Filter::kMostDifference, m_Job.GetSaturationLevel());
    return filtered;
}

// Empty when nothing is known to be saturated.
GPUBuffer Stage2B::CreateSatMapUp() const {
    // An empty buffer still fills the argument of ApplyResidual, so the ones after it keep their
    // indices.
    if (!m_Params.m_pSatMapSrc) return {};
    const char *const kernel = "ApplyResidual", *const name = "clMemSatMapUp";
    // Goes up without resizing, so here the map must have the output's size already.
    if (m_bSameSize) return m_Stage.Create(kernel, name, *m_Params.m_pSatMapSrc);
    return CreateResized<FPixelClass8Mono>(kernel, name, *m_Params.m_pSatMapSrc, false);
}

// Resizes on the processor, in scratch memory, and uploads the result. The picture in scratch
// memory is not needed after that, since the buffer holds a copy.
template <class Pixel, class Source>
GPUBuffer Stage2B::CreateResized(const char* kernel, const char* name, const FPixmapTemplate<Source>& source,
                                 bool antiAlias) const {
    constexpr unsigned int kTaps = 2;
    const char* const shortage = "Zt7Stage2B: Insufficient memory supplied\n";
    // A fresh copy for every call, so that a call can start again with the whole scratch memory.
    MEM_INFO memory = m_Params.m_Scratch;
    Scratch scratch(memory);
    FPixmapTemplate<Pixel> resized = scratch.CarveMap<Pixel>(m_szImage.GetCols(), m_szImage.GetRows(), shortage);
    // The size has to be asked for with the same sizes, antiAlias and kTaps that ResizeImage gets,
    // or the tables would not fit.
    const uint64_t tables =
        GetResizeScratchSize(FSize(source.GetCols(), source.GetRows()), m_szImage, antiAlias, kTaps);
    ResizeImage(&resized, &source, antiAlias, RESIZE_CUBIC, kTaps, scratch.Carve<unsigned char>(tables, shortage),
                tables);
    return m_Stage.Create(kernel, name, resized);
}

}  // namespace

// The output takes the size of the blue plane, whatever the size of the colours. The caller gives
// up both stage buffers, which lets Run release them early.
GPUStage2BResult Zt7Stage2BMainOpenCL(OpenCLApp& app, const DevelopJob& job, GPUBuffer stage1, GPUBuffer stage2,
                                      const FPixmapTemplate<FPixelClassFlt32RGB>& preprocessed,
                                      const FPixmapTemplate<FPixelClassFlt32Mono>& blue,
                                      const Zt7Stage2BProcParams& params) {
    return Stage2B(app, job, params, FSize(blue.GetCols(), blue.GetRows()))
        .Run(std::move(stage1), std::move(stage2), preprocessed, blue);
}
