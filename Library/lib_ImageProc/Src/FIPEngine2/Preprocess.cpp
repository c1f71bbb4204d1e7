#include "Library/lib_ImageProc/Src/FIPEngine2/FrameCorrection.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Parameters/ReportStatsX.h"
#include "Library/lib_PixelProc2/Src/Preprocess/RawOffset.h"
#include "Library/lib_PixelProc2/Src/Preprocess/RetinexMap.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

void RemoveOffset(const FIPERequestZt7PreprocessStage& request) {
    const uint64_t version = request.m_pParameters->ullProcessVersion;
    const bool columnGains = version == ProcessVersion(3, 0, 0, 0) || version == ProcessVersion(3, 0, 0, 1);
    const RawScaling scaling = {GetRawOffset(request), 1 / request.m_Params.m_NoiseParams.m_fPGAGain,
                                request.m_Params.m_cfDigitalISOGain, request.m_pProfile->limitsAllRawSamples};
    auto convert = [&](const auto& raw) {
        if (columnGains) {
            applyCGCAndRemoveOffset(raw, *request.m_pStagePreOutImage, *request.m_pStagePreOutBlue,
                                    *request.m_pCambData, scaling);
        } else {
            removeOffset(raw, *request.m_pStagePreOutImage, *request.m_pStagePreOutBlue, scaling);
        }
    };
    if (request.m_pRawLow) {
        convert(*request.m_pRawLow);
    } else {
        convert(*request.m_pRaw);
    }
}

// Both pictures have one size, and only the colours were corrected.
void CopyBlue(const FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClassFlt32Mono>& blue) {
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            for (int x = 0; x < image.GetCols(); ++x) *blue.PixelAt(x, y) = image.PixelAt(x, y)->b;
        }
    });
    FDebugPrintf("LOW res image. Copying 111 blue to blue buffer after all pre proc.\n");
}

}  // namespace

void priProcessZt7PreprocessStage(FIPERequestZt7PreprocessStage& request) {
    FDebugPrintf("************************* priProcessZt7PreprocessStage ****************************************\n");
    if (!request.m_pProfile->Serves(request.m_Settings.m_uiCameraType)) RequestNotSupported();
    FPixmapTemplate<FPixelClassFlt32RGB>& image = *request.m_pStagePreOutImage;
    RemoveOffset(request);
    ReportStatsX("Beginning of priProcessZt7PreprocessStage", image, 200);
    if (!CorrectFrame(request, {image, *request.m_pStagePreOutBlue, *request.m_pSatMap, *request.m_pGhostMap})) return;
    if (request.m_Settings.IsLow()) CopyBlue(image, *request.m_pStagePreOutBlue);

    FPixelProc2::RetinexCapture capture;
    capture.m_iISO = static_cast<int>(GetISOFromCamfile("CaptureISO", *request.m_pCambData));
    MakeRetinexMap(*request.m_pRtnxMap, image, request.m_Geometry.OnWorkGrid(request.m_Geometry.m_rcActive), capture,
                   request.m_Scratch, &request.m_Status.m_bCancel);
}
