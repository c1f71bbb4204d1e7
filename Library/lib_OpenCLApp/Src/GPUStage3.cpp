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

void EnhanceLocalContrast(const GPUStage& stage, const GPUBuffer& color, const FSize& size,
                          const Zt7Stage3ProcParams& params, const FRect& active) {
    for (const LCEData& settings : LocalContrastOf(params, active)) {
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
    FRect there(std::max(part.GetLeft(), 0), std::max(part.GetTop(), 0), std::min(part.GetRight(), size.GetCols()),
                std::min(part.GetBottom(), size.GetRows()));
    const FPoint corner(there.GetLeft(), there.GetTop());
    there.OffsetRect(-part.GetLeft(), -part.GetTop());
    stage.DownloadPart(color, size.GetCols(), corner, PartOf(target, there), what);
    RepeatEdge(target, there);
}

}  // namespace

void Zt7Stage3MainOpenCL(OpenCLApp& app, const FPixmapTemplate<FPixelClass48RGB>& output,
                         const FPixmapTemplate<FPixelClass16SMono>& outputRetinex, GPUStage2BResult image,
                         const FSize& size, const FPixmapTemplate<FPixelClass16SMono>& retinex,
                         const Zt7Stage3ProcParams& params, const FrameStatistics* frames) {
    if (IsCancelled(params)) return;
    const GPUStage stage(app, frames ? "PNK3_D" : "PNK3");
    if (params.m_bBnW) {
        const FColorFloat32 shares(MixingShares(params.m_cfColorMixing));
        stage.Run("Zt7ColorMixing", size, image.color, shares.r, shares.g, shares.b);
    }
    const FRect active = ActiveImageOf(params);
    EnhanceLocalContrast(stage, image.color, size, params, active);
    if (IsCancelled(params)) return;
    const auto sharpen = [&] { SharpenCorrZt7_GPU(stage, image.color, image.sharpL, size, SharpeningOf(params)); };
    if (params.m_bBnW || frames) {
        sharpen();
    } else {
        OrLog("ERROR : Sharpness Color& luma: status=%d\n", sharpen);
    }
    image.sharpL = {};

    const char* const what = params.m_bBnW ? "Getout data of LumaSharpL" : "Getout data of Luma/ColorSharpL";
    const auto writePart = [&](const FRect& part, const Image& target) {
        DownloadWithEdge(stage, image.color, size, part, target, what);
    };
    MEM_INFO memory(params.m_pWork, params.m_uiWorkFree);
    CutToOutput(writePart, retinex, active, params, memory, output, outputRetinex);
}
