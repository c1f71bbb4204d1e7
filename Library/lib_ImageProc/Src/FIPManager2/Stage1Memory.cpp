/*
 * Readies the surfaces for stage 1. AllocateStage1OutMemory comes first and brings back the
 * preprocessed pictures, which the two other methods read. One of these then prepares the stage at
 * full size, the other on a smaller copy, either the whole picture shrunk or a window cut out of
 * it. Sources that have been copied are moved off, to make room on their surfaces.
 */
#include <cstring>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_ImageProc/Src/FIPManager2/PreprocessWindow.h"
#include "Library/lib_ImageProc/Src/FIPManager2/ReducedPicture.h"

// Places what stage 1 needs: its input (the preprocessed picture, a reduced one or a window of it), the retinex map,
// and room for its output. An image without room has no handle; the stage's driver fails the request then.

void IPManager2::AllocateStage1OutMemory() {
    const FSize size = m_Geometry.m_szWork;
    struct Input {
        EImage image;
        uint32_t surface;
        FPixmap::Type type;
    } const inputs[] = {{EImage::PreprocessOut, 1, FPixmap::Flt32RGB},
                        {EImage::PreprocessGhostMap, 4, FPixmap::Mono8},
                        {EImage::PreprocessSatMap, 4, FPixmap::Mono8},
                        {EImage::PreprocessRtnx, 3, FPixmap::SMono16}};
    // Despite the method's name these are inputs. Both maps go to surface 4, and a picture that
    // was not found is skipped.
    for (const Input& input : inputs) {
        if (m_Images[input.image].m_bFound) Restore(input.image, input.surface, input.type, size);
    }
}

// The GPU keeps the output of stage 1 to itself, but the pickers read it.
static bool NeedsStage1Output(bool gpu, uint32_t requestType) {
    // On the CPU the output is needed for each type of request; on the GPU a plain develop does
    // without it.
    return !gpu || requestType == FIPManagerRequest::GrayBalance || requestType == FIPManagerRequest::Defringe;
}

// The stage reads the preprocessed picture in place here, so just the retinex map is copied and
// PreprocessOut stays on its surface.
void IPManager2::AllocateStage1MemoryAtFullPixel() {
    const FSize size = m_Geometry.m_szWork;
    if (!m_Images[EImage::Stage1Out].m_pObj && NeedsStage1Output(m_bGPUProcessing, m_pCurrentRequest->m_uiType)) {
        Carve(EImage::Stage1Out, 1, FPixmap::Flt32RGB, size);
    }
    // Old and new map lie on surface 3 together until the copy is done, so there must be room for
    // both.
    if (!m_Images[EImage::Stage1Rtnx].m_pObj && !Carve(EImage::Stage1Rtnx, 3, FPixmap::SMono16, size)) return;
    auto* source = MapOf<FPixelClass16SMono>(EImage::PreprocessRtnx);
    // The byte count is that of the source. It fits because both maps have the work size and the
    // same type.
    std::memcpy(MapOf<FPixelClass16SMono>(EImage::Stage1Rtnx)->GetBuffer(), source->GetBuffer(), source->GetBytes());
    MoveOff(EImage::PreprocessRtnx, 3);
}

void IPManager2::AllocateStage1MemoryAtReducedSize() {
    const FSize size = m_Geometry.m_szReduced;
    // Both targets must exist before the references below are taken; without room for either,
    // nothing is copied or moved off.
    if (!Carve(EImage::Stage1Input, 1, FPixmap::Flt32RGB, size) ||
        (!m_Images[EImage::Stage1Rtnx].m_pObj && !Carve(EImage::Stage1Rtnx, 3, FPixmap::SMono16, size))) {
        return;
    }
    const bool preview = m_Settings.m_bReducedImageProc;
    const auto& picture = *MapOf<FPixelClassFlt32RGB>(EImage::PreprocessOut);
    const auto& rtnx = *MapOf<FPixelClass16SMono>(EImage::PreprocessRtnx);
    auto& stagePicture = *MapOf<FPixelClassFlt32RGB>(EImage::Stage1Input);
    auto& stageRtnx = *MapOf<FPixelClass16SMono>(EImage::Stage1Rtnx);
    if (preview) {
        MakeReducedPicture(picture, m_Geometry, m_Geometry.m_rcReducedActive, stagePicture);
        MakeReducedPicture(rtnx, m_Geometry, m_Geometry.m_rcReducedActive, stageRtnx);
    } else {
        DetectWindowArea(picture, m_Geometry.m_rcHalfWindow, stagePicture);
        DetectWindowArea(rtnx, m_Geometry.m_rcHalfWindow, stageRtnx);
    }
    // Moved off after the copies, which read them, and before the output is carved from the same
    // surface 1.
    MoveOff(EImage::PreprocessOut, 1);
    MoveOff(EImage::PreprocessRtnx, 3);
    // A window gets its output even on the GPU; a preview follows the rule above.
    if (!m_Images[EImage::Stage1Out].m_pObj &&
        (!preview || NeedsStage1Output(m_bGPUProcessing, m_pCurrentRequest->m_uiType))) {
        Carve(EImage::Stage1Out, 1, FPixmap::Flt32RGB, size);
    }
}
