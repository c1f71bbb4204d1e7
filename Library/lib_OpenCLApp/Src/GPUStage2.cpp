/*
 * Develops the colours of the picture that stage 1 left on the device, and returns a new picture
 * of the same size. A step is a method of Stage2 that gathers its arguments and calls the private
 * Run, which creates the target and runs the kernel. Zt7Stage2MainOpenCL sets the order:
 * highlights, colours and chroma, then aberration and hues where they apply. A step returns when
 * the device is done, so its source can be released right after it.
 */
#include <span>
#include <vector>

#include "Library/lib_OpenCLApp/Src/GPUStages.h"
#include "Library/lib_PixelProc2/Src/ColorAdjustmentFunctions/MultiAxisCC.h"
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/ChromaticAberration.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/HighlightNeutralization.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/RawColorBlending.h"
#include "interface/EngineInterface.h"

namespace {

// The steps, each from one picture to a new one.
class Stage2 {
public:
    // Keeps references to job and params, so both have to outlive the object.
    Stage2(OpenCLApp& app, const DevelopJob& job, const FSize& size, const Zt7Stage2ProcParams& params)
        : m_Device(app, job.m_Settings.m_bComposed ? "PNK2_D" : "PNK2"),
          m_Job(job),
          m_szImage(size),
          m_Params(params) {}

    GPUBuffer NeutralizeHighlights(const GPUBuffer& image) const {
        constexpr char kKernel[] = "HighlightNeutralization";
        const HighlightLevels levels(m_Job);
        const FPixmapTemplate<FPixelClass8Mono>* map = levels.m_bByShare ? m_Params.m_pGhostMap : nullptr;
        // Without a map an empty buffer takes its place, so that the arguments after it keep their
        // indices; the size of the map is then passed as 0 x 0.
        const GPUBuffer rebuilt = map ? m_Device.Create(kKernel, "clMemDREMap", *map) : GPUBuffer();
        const RebuiltMapPlace place(m_Params, m_szImage);
        // int32_t{...} makes the flag four bytes wide; a plain bool would reach the kernel as one
        // byte.
        return Run(kKernel, "clMemHLNtzn", image, rebuilt, GPUColor(levels.m_cfGains), levels.m_fLow, levels.m_fRange,
                   levels.m_fSensorGain, int32_t{levels.m_bByShare}, GPUColor(levels.m_cfClipLevels),
                   levels.m_fRebuiltLevel, map ? map->GetCols() : 0, map ? map->GetRows() : 0,
                   GPUFloats<4>{place.m_fLeft, place.m_fTop, place.m_fCols, place.m_fRows});
    }

    GPUBuffer CorrectColors(const GPUBuffer& image) const {
        constexpr char kKernel[] = "CCMRawBlending", kResult[] = "clMemCCMRawBlending";
        // Black and white needs only the ISO gain, so it leaves before the tables are built.
        if (m_Job.m_Settings.m_bBnW) return Run("ApplyISOGain", kResult, image, ISOGainOf(m_Job));
        const RawBlendingTables tables(m_Job, m_Params.m_mtxColor);
        // Takes the index of the first element, not the number of the row: row(3) gives m[3], m[4]
        // and m[5].
        const auto row = [m = tables.m_Matrix.m](int i) { return GPUColor(FColorFloat(m[i], m[i + 1], m[i + 2])); };
        if (m_Job.m_Settings.m_bComposed)
            return Run(kKernel, kResult, image, row(0), row(3), row(6), tables.kMostColor);
        const auto upload = [&](const char* name, std::span<const float> table) {
            return m_Device.Create(kKernel, name, table.data(), table.size_bytes());
        };
        // The uploaded tables are temporaries. They live until the end of this statement, and by
        // then Run has waited for the kernel.
        return Run(kKernel, kResult, image, row(0), row(3), row(6), ISOGainOf(m_Job), tables.m_bKeepsNegative,
                   tables.m_fKnee, tables.m_fBrightness, upload("keep", tables.m_afKeep),
                   upload("hueStrengths", tables.kHueStrengths), upload("exponents", tables.m_Exponents.Entries()),
                   tables.kShrinkScale, upload("shrink", tables.m_afShrink));
    }

    // The inner Run is finished before the outer one starts, and its picture is released when the
    // outer one has returned.
    GPUBuffer ClipChroma(const GPUBuffer& image) const {
        return Run("YUVMedian", "clMemResult", Run("RGB2YUV", "clMemRGB2YUV", image));
    }

    GPUBuffer CorrectAberration(const GPUBuffer& image) const {
        const FPixelProc2::AberrationPlan plan = FPixelProc2::PlanCACorrectionZt7(
            m_szImage, m_Job, m_Params.m_CACorrection, m_Job.m_Geometry.m_uiISOReduction);
        const FRect& range = plan.m_rcRange;
        // What the lens adds to the radius of green: a float has more digits for the little that this is.
        const auto lens = [](const FPixelProc2::LensRadius& l) {
            // The 1 has to go before the cast. Near 1 floats are about 1.2e-7 apart, near 0.00012
            // only about 7e-12, so a c0 of 1.00012 keeps far more of its digits this way.
            return GPUFloats<4>{static_cast<float>(l.c0 - 1), static_cast<float>(l.c1), static_cast<float>(l.c2),
                                static_cast<float>(l.c3)};
        };
        return Run("CAcorrection", "clMemCAOutput", image, lens(plan.m_Red.m_Lens), lens(plan.m_Blue.m_Lens),
                   GPUInts<4>{range.GetLeft(), range.GetTop(), range.GetRight(), range.GetBottom()},
                   GPUInts<2>{plan.m_Origin.GetX(), plan.m_Origin.GetY()},
                   GPUInts<2>{plan.m_szPicture.GetCols(), plan.m_szPicture.GetRows()},
                   static_cast<float>(plan.m_Red.m_fScale), static_cast<float>(plan.m_Blue.m_fScale),
                   plan.m_Red.m_bAutomatic, plan.m_Red.m_fSlope);
    }

    GPUBuffer TurnHues(const GPUBuffer& image) const {
        constexpr char kKernel[] = "MultiAxisCC", kMap[] = "MultiAxisCC_MakeMap";
        // m_pCambData is followed without a check, so it must be set whenever this step runs.
        const std::vector<RotateMatrix> matrices =
            MultiAxisMatrices(m_Job.m_Settings.m_usColorModeName, *m_Job.m_pCambData);
        const GPUBuffer map = m_Device.Create<FPixelClassFlt32Mono>(kMap, "clMemMultiCCMap", m_szImage);
        // Fills the map, one float for a pixel, that the second kernel takes; the order is fixed.
        m_Device.Run(kMap, m_szImage, map, image);
        return Run(kKernel, "clMemMultiCCOut", image, map,
                   m_Device.Create(kKernel, "matrices", matrices.data(), matrices.size() * sizeof(RotateMatrix)));
    }

private:
    template <class... Args>
    GPUBuffer Run(const char* kernel, const char* result, const GPUBuffer& image, const Args&... args) const {
        // The target is always the first argument of the kernel and the source the second; args
        // follow from index 2 on.
        GPUBuffer out = m_Device.Create<FPixelClassFlt32RGB>(kernel, result, m_szImage);
        m_Device.Run(kernel, m_szImage, out, image, args...);
        return out;
    }

    GPUStage m_Device;
    const DevelopJob& m_Job;
    const FSize m_szImage;
    const Zt7Stage2ProcParams& m_Params;
};

}  // namespace

GPUBuffer Zt7Stage2MainOpenCL(OpenCLApp& app, const DevelopJob& job, const GPUBuffer& stage1, const FSize& size,
                              const Zt7Stage2ProcParams& params) {
    const Stage2 stage(app, job, size, params);
    GPUBuffer image = stage.ClipChroma(stage.CorrectColors(stage.NeutralizeHighlights(stage1)));
    // The assignment replaces the source only after the step has returned the new picture, so both
    // exist on the device until then.
    if (params.m_CACorrection.m_bEnabled) image = stage.CorrectAberration(image);
    // Older process versions skip this step, so their files keep their look.
    if (job.m_pParameters->ullProcessVersion >= ProcessVersion(3, 0, 4, 0)) image = stage.TurnHues(image);
    return image;
}
