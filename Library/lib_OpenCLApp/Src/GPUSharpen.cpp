/*
 * Sharpens a picture in place, first by its luma detail and then, if asked, by the detail of its
 * color channels. The second step measures its detail on the picture that the first has already
 * changed, so the two cannot be swapped without another result. Small tables made on the processor
 * go to the device as buffers for each run.
 */
#include "Library/lib_OpenCLApp/Src/GPUSharpen.h"

#include <algorithm>
#include <vector>

#include "Library/lib_PixelProc2/Src/Filters/PixAdaptLUT.h"
#include "Library/lib_PixelProc2/Src/Sharpen/ColorDetail.h"
#include "Library/lib_PixelProc2/Src/Sharpen/Sharpen.h"

namespace {

void LumaSharpenZt7_GPU(const GPUStage& stage, const GPUBuffer& color, const GPUBuffer& sharpL, const FSize& size,
                        const LumaSharpening& step) {
    constexpr char kKernel[] = "kSharpenZt7LumaSharp";
    constexpr int32_t kPoints = std::size(kLevelSteps);
    // The count comes from kLevelSteps, so m_adFactors needs at least as many entries. The copy
    // turns them into the floats that the buffer holds.
    float factors[kPoints];
    std::copy_n(step.m_adFactors, kPoints, factors);
    const GPUBuffer values = stage.Create(kKernel, "clMemStage3pnts_gpu", factors, sizeof factors);
    const GPUBuffer places = stage.Create(kKernel, "clMemStage3sig_gpu", kLevelSteps, sizeof kLevelSteps);
    stage.Run(kKernel, size, color, sharpL, values, places, kPoints, step.m_fLevelScale, step.m_fStrength,
              step.m_fLimit, step.m_fCap, step.m_fLumaScale, step.m_fDarkest);
}

// The detail of each channel that stands out from noise.
GPUBuffer ColorSharpL_GPU(const GPUStage& stage, const GPUBuffer& color, const FSize& size, float gain) {
    std::vector<float> noise;
    // The last level is included, so the table has one entry more than its number: a last level of
    // 255 would give 256 floats, or 1024 bytes. The kernel gets the last index, not the count.
    for (int level = 0; level <= kLastNoiseLevel; ++level) noise.push_back(NoiseInDetail(static_cast<float>(level)));
    const GPUBuffer table =
        stage.Create("ColorSharpL", "clMemStage3pLimitLUT_gpu", noise.data(), sizeof(float) * noise.size());
    GPUBuffer layer = stage.Create("ColorSharpL", "clMemStage3ColorSharpL_gpu", color.bytes);
    stage.Run("ColorSharpL", size, layer, color, table, gain, kLastNoiseLevel);
    return layer;
}

}  // namespace

void SharpenCorrZt7_GPU(const GPUStage& stage, const GPUBuffer& color, const GPUBuffer& sharpL, const FSize& size,
                        const SharpData& settings) {
    // The setting picks just the words for the log; the step that runs is the same.
    OrLog(settings.m_uiISOReduction < 2 ? "Fail  LumaSharpenZt7_GPU No \n" : "Fail  SharpenZt7_GPU No \n",
          [&] { LumaSharpenZt7_GPU(stage, color, sharpL, size, LumaSharpening(settings)); });
    // Ends before the noise table and the layer are made, with the luma sharpening in place.
    if (settings.m_fColorAmount <= 0) return;
    // The layer is complete before the next kernel changes `color`, from which it is made.
    const GPUBuffer layer = OrLog("Fail  runColorSharpL_serial No \n",
                                  [&] { return ColorSharpL_GPU(stage, color, size, settings.m_fISOGain); });
    OrLog("Fail  SharpenZt7_GPU YES \n",
          [&] { stage.Run("kSharpenZt7ColorSharpYes", size, color, layer, settings.m_fColorAmount); });
}
