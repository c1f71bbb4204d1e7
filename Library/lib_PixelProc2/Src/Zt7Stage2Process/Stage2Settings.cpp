#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Stage2Settings.h"

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_Util/Src/FDebug.h"

Zt7Stage2ProcParams Stage2ParamsOf(const FPixelProc2::ProcessingParams& capture, const FColorMatrix& colors,
                                   bool composed) {
    Zt7Stage2ProcParams params;
    params.m_fRequestValue = composed ? 1 : capture.m_NoiseParams.m_fPGAGain;
    params.m_ISOGain = composed ? 1 : capture.m_fISOGain;
    params.m_cfDigitalISOGain = FColorFloat32(capture.m_cfDigitalISOGain);
    params.m_cfWhiteBalanceGains = capture.m_cfWBGains;
    params.m_mtxColor = colors * (1 / capture.m_fISOGain);
    params.m_bComposed = composed;
    return params;
}

FPixelProc2::CACorrectionData SetCAParameter(const FCamdata& data, const CASettings& settings,
                                             const FPixelProc2::LensDetails& lens, bool monochrome,
                                             PrepareCACorrection prepare) {
    constexpr uint32_t kManualOnly = 1;
    FPixelProc2::CACorrectionData ca;
    ca.m_bAutomatic = settings.m_bAutomatic && lens.m_uiMode != kManualOnly;
    ca.m_fScale = settings.m_fScale;
    ca.m_fRedScale = ca.m_bAutomatic ? settings.m_fScale : settings.m_fRedScale;
    ca.m_fBlueScale = settings.m_fBlueScale;
    ca.m_bEnabled = settings.m_bOn && !monochrome && prepare;
    if (!settings.m_bOn) FDebugPrintf("Chromatic Aberration Preview disabled in Lens Correction Window.\n");
    if (monochrome) FDebugPrintf("No CA correction for Monochrome.\n");
    if (!ca.m_bEnabled) return ca;

    if (ca.m_bAutomatic) {
        FDebugPrintf("CA initiated with scale: %f \n", ca.m_fScale);
    } else {
        FDebugPrintf("Manual CA initiated with scaleR : %f scaleB: %f\n", ca.m_fRedScale, ca.m_fBlueScale);
    }
    ca.m_fEstimate = prepare(GetRectFromCamfile("ActiveImageArea", data), ca.m_fRedScale, ca.m_fBlueScale, lens, ca);
    if (ca.m_bAutomatic) ca.m_fScale = ca.m_fRedScale;
    return ca;
}
