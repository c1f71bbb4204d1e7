/*
 * Runs the last stage on the device: black-and-white mixing where asked for, local contrast,
 * sharpening, then the cut to the output. The steps work one after another on the same colour
 * buffer, so their order decides the result. The picture stays on the device until CutToOutput
 * asks for parts of it through a callback. The outputs are handed to that last step alone, so a
 * cancelled job returns with them untouched.
 */
#include <algorithm>

#include "Library/lib_OpenCLApp/Src/GPULocalContrast.h"
#include "Library/lib_OpenCLApp/Src/GPUSharpen.h"
#include "Library/lib_OpenCLApp/Src/GPUStages.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/ColorMixing.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/CutToOutput.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Stage3Settings.h"

namespace {

using Image = FPixmapTemplate<FPixelClass48RGB>;

void EnhanceLocalContrast(const GPUStage& stage, const GPUBuffer& color, const FSize& size, const DevelopJob& job,
                          const Zt7Stage3ProcParams& params) {
    // Settings are applied in list order, each on what the one before left in the buffer.
    for (const LCEData& settings : LocalContrastOf(job, params)) {
        if (settings.m_Kernel.empty()) {
            OrLog("ERROR: Stage 3 Main: Zt7LCE_GPU_Lab\n", [&] { Zt7LCE_GPU_Lab_Main(stage, color, size, settings); });
        } else {
            Zt7LCE_GPU(stage, color, size, settings);
        }
    }
}

// Fetches a part of the picture. Beyond the picture its edge is repeated.
void DownloadWithEdge(const GPUStage& stage, const GPUBuffer& color, const FSize& size, const FRect& part,
                      const Image& target, const char* what) {
    // The part is cut to the picture, then shifted to the target's own coordinates. Of a part from
    // column -3 to 50, columns 0 to 50 are fetched and land at 3 to 53; RepeatEdge fills the three
    // before them.
    FRect there(std::max(part.GetLeft(), 0), std::max(part.GetTop(), 0), std::min(part.GetRight(), size.GetCols()),
                std::min(part.GetBottom(), size.GetRows()));
    // Taken before the shift below, as the download needs the place in the picture too.
    const FPoint corner(there.GetLeft(), there.GetTop());
    there.OffsetRect(-part.GetLeft(), -part.GetTop());
    stage.DownloadPart(color, size.GetCols(), corner, PartOf(target, there), what);
    RepeatEdge(target, there);
}

}  // namespace

void Zt7Stage3MainOpenCL(OpenCLApp& app, const DevelopJob& job, const FPixmapTemplate<FPixelClass48RGB>& output,
                         const FPixmapTemplate<FPixelClass16SMono>& outputRetinex, GPUStage2BResult image,
                         const FSize& size, const FPixmapTemplate<FPixelClass16SMono>& retinex,
                         const Zt7Stage3ProcParams& params) {
    if (IsStage3Cancelled(job)) return;
    const bool composed = job.m_Settings.m_bComposed, mono = job.m_Settings.m_bBnW;
    const GPUStage stage(app, composed ? "PNK3_D" : "PNK3");
    if (mono) {
        const FColorFloat32 shares(MixingShares(job.m_Values.m_cfMix));
        stage.Run("Zt7ColorMixing", size, image.color, shares.r, shares.g, shares.b);
    }
    EnhanceLocalContrast(stage, image.color, size, job, params);
    if (IsStage3Cancelled(job)) return;
    const auto sharpen = [&] { SharpenCorrZt7_GPU(stage, image.color, image.sharpL, size, SharpeningOf(job, params)); };
    if (mono || composed) {
        sharpen();
    } else {
        OrLog("ERROR : Sharpness Color& luma: status=%d\n", sharpen);
    }
    // Sharpening was the last to read this plane, so it is given up before the download.
    image.sharpL = {};

    const char* const what = mono ? "Getout data of LumaSharpL" : "Getout data of Luma/ColorSharpL";
    const auto writePart = [&](const FRect& part, const Image& target) {
        DownloadWithEdge(stage, image.color, size, part, target, what);
    };
    CutToOutput(writePart, retinex, output, outputRetinex, job, params);
}
