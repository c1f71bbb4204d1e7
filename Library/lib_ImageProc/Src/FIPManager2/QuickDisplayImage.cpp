#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_ImageProc/Src/FIPManager2/ReducedPicture.h"

// Every develop leaves a small picture behind, in a spill file, from which a quick display can be made later. The 8-bit
// map that goes with it has a file since it was made.
void IPManager2::CreateQuickDisplayImage() {
    if (m_Images[EImage::QuickDisIn].m_bFound) return;
    const SensorProfile& profile = *m_pCurrentRequest->m_pProfile;
    const bool other = m_Settings.m_bOtherFrame;
    const FSize size = other ? profile.quickDisplayInputOther : profile.quickDisplayInput;
    const FPoint origin = other ? profile.quickDisplayOriginOther : profile.quickDisplayOrigin;
    if (!Carve(EImage::QuickDisIn, 3, FPixmap::Flt32RGB, size)) return;  // a develop does without

    constexpr FSize kPicture = {1025, 683};
    const FRect active(origin.GetX(), origin.GetY(), origin.GetX() + kPicture.GetCols(),
                       origin.GetY() + kPicture.GetRows());
    MakeReducedPicture(*MapOf<FPixelClassFlt32RGB>(EImage::PreprocessOut), m_Geometry, active,
                       *MapOf<FPixelClassFlt32RGB>(EImage::QuickDisIn));
    CacheImageRecord::Of(m_Images[EImage::QuickDisIn].m_pObj)->m_bValid = true;
    m_aUnfinished.pop_back();
    Spill(EImage::QuickDisIn);
    Remove(EImage::QuickDisIn, 3);
}
