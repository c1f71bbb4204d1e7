/*
 * Works out once per job the gains that take a picture from the white balance of the capture to
 * the developed one, and puts them on the colour picture or the blue one. The constructor leaves
 * the gains empty when there is nothing to change. Both Apply methods read them unchecked, so
 * callers must test the object as a bool first. It keeps references into the job, which must
 * outlive it.
 */
#include "Library/lib_ImageProc/Src/FIPEngine2/ColorShadingChange.h"

#include "Library/lib_PixelProc2/Src/CorrectionProcess/GainTables.h"
#include "Library/lib_PixelProc2/Src/Parameters/WhiteBalance.h"
#include "Library/lib_Util/Src/FDebug.h"

ColorShadingChange::ColorShadingChange(const DevelopJob& job) : m_Settings(job.m_Settings), m_Geometry(job.m_Geometry) {
    if (m_Settings.m_uiCameraType != 22) return;
    const FCamdata& data = *job.m_pCambData;
    const FUnicodeStr shot = GetWBShootingFromCamfile(data);
    const FUnicodeStr chosen = GetWBDevelopedFromCamfile(m_Settings.m_usWBName, data);
    // Older files have other gains for these two as shot than as chosen.
    const bool isOld = job.m_pParameters->ullProcessVersion < ProcessVersion(3, 0, 2, 0);
    auto isEither = [&](const char* name) { return shot == name || chosen == name; };
    if (shot == chosen && !(isOld && (isEither("ColorTemp") || isEither("Custom")))) return;

    FDebugPrintf("Re-apply ColorShading gain");
    // With "ColorTemp" chosen, both tables are looked up under the shot name, and only the last
    // argument differs.
    m_Gains = GenerateCompensationColorShadingGainTables(
        GenerateColorShadingGainTables(data, shot, true),
        GenerateColorShadingGainTables(data, chosen == "ColorTemp" ? shot : chosen, false));
}

void ColorShadingChange::Apply(FPixmapTemplate<FPixelClassFlt32RGB>& colors) const {
    if (m_Settings.m_bZoom || m_Settings.m_bLoupeReq) {
        FPixelProc2::ApplyColorShadingGain(colors, m_Gains->red, m_Gains->blue, m_Geometry.m_rcHalfWindow,
                                           m_Geometry.OnWorkGrid(m_Geometry.m_rcKeep));
    } else {
        FPixelProc2::ApplyColorShadingGain(colors, m_Gains->red, m_Gains->blue);
    }
}

void ColorShadingChange::Apply(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane) const {
    if (m_Settings.m_bZoom || m_Settings.m_bLoupeReq) {
        FPixelProc2::ApplyColorShadingGain(bluePlane, m_Gains->blue, m_Geometry.m_rcWindow, m_Geometry.m_rcKeep);
    } else {
        FPixelProc2::ApplyColorShadingGain(bluePlane, m_Gains->blue);
    }
}
