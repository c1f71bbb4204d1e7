/*
 * Readies the surfaces for stages 2B and 3. The blue picture is brought back if it was found; then
 * MakeStage2BInputs makes smaller inputs unless the whole picture is processed, and room for the
 * outputs follows. If an input is missing or has no room, the outputs are not carved.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_ImageProc/Src/FIPManager2/PreprocessWindow.h"
#include "Library/lib_ImageProc/Src/FIPManager2/ReducedPicture.h"

bool IPManager2::MakeStage2BInputs() {
    // At full size the preprocessed pictures serve as inputs themselves.
    if (m_Settings.IsWhole()) return true;
    const bool preview = m_Settings.m_bReducedImageProc;
    // A preview puts both on surface 2, a window puts them beside their sources on 0 and 4.
    if (!Carve(EImage::Stage2BBlue, preview ? 2 : 0, FPixmap::Flt32Mono, m_Geometry.m_szSharpL) ||
        !Carve(EImage::Stage2BSatMap, preview ? 2 : 4, FPixmap::Mono8, m_Geometry.m_szReduced)) {
        return false;
    }
    const auto& blue = *MapOf<FPixelClassFlt32Mono>(EImage::PreprocessBlue);
    const auto& satMap = *MapOf<FPixelClass8Mono>(EImage::PreprocessSatMap);
    auto& stageBlue = *MapOf<FPixelClassFlt32Mono>(EImage::Stage2BBlue);
    auto& stageSatMap = *MapOf<FPixelClass8Mono>(EImage::Stage2BSatMap);
    if (preview) {
        MakeReducedPicture(blue, m_Geometry, m_Geometry.m_rcReducedActive, stageBlue);
        MakeReducedPicture(satMap, m_Geometry, m_Geometry.m_rcReducedActive, stageSatMap);
    } else {
        // Blue has the finer grid, so the same window is cut with other coordinates than in the
        // map.
        DetectWindowArea(blue, m_Geometry.m_rcWindow, stageBlue);
        DetectWindowArea(satMap, m_Geometry.m_rcHalfWindow, stageSatMap);
    }
    // Frees surfaces 0 and 4 once the copies are made; Stage3Rtnx is carved from 0 afterwards.
    MoveOff(EImage::PreprocessBlue, 0);
    MoveOff(EImage::PreprocessSatMap, 4);
    return true;
}

void IPManager2::AllocateStageImgMemory() {
    if (m_Images[EImage::PreprocessBlue].m_bFound) {
        // Blue comes back at the size of the whole kept frame, even if just a window of it is
        // used.
        const FRect frame = m_Geometry.m_rcKeep;
        Restore(EImage::PreprocessBlue, 0, FPixmap::Flt32Mono, FSize(frame.GetCols(), frame.GetRows()));
    }
    if (!m_Images[EImage::PreprocessBlue].m_pObj || !m_Images[EImage::PreprocessSatMap].m_pObj ||
        !MakeStage2BInputs()) {
        return;  // the stage's driver misses its outputs and fails the request
    }
    const FSize size(m_Geometry.m_rcCut.GetCols(), m_Geometry.m_rcCut.GetRows());
    if (!m_Images[EImage::Stage3Out].m_pObj) Carve(EImage::Stage3Out, 1, FPixmap::RGB48, size);
    if (!m_Images[EImage::Stage3Rtnx].m_pObj) Carve(EImage::Stage3Rtnx, 0, FPixmap::SMono16, size);
    // Three cases: a found picture is restored, one that has its object stays, and otherwise new
    // room is carved.
    if (m_Images[EImage::Stage3ColorSharpL].m_bFound) {
        Restore(EImage::Stage3ColorSharpL, 2, FPixmap::SRGB48, m_Geometry.m_szSharpL);
    } else if (!m_Images[EImage::Stage3ColorSharpL].m_pObj) {
        Carve(EImage::Stage3ColorSharpL, 2, FPixmap::SRGB48, m_Geometry.m_szSharpL);
    }
}
