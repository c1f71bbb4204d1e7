#include <cstring>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_ImageProc/Src/FIPManager2/PreprocessWindow.h"
#include "Library/lib_PixelProc2/Src/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/CropSizeRotate.h"

// Every develop leaves a small picture behind, in a spill file, from which a quick display can be made later. The 8-bit
// map that goes with it has a file since it was made.
void IPManager2::CreateQuickDisplayImage() {
    if (m_Images[EImage::QuickDisIn].m_bFound) return;
    SensorProfile const& profile = *m_pCurrentRequest->m_pProfile;
    bool other = m_Settings.m_uiCameraType != profile.cameraTypes[0] || m_Settings.m_bCroppedReadout;
    FSize const size = other ? profile.quickDisplayInputOther : profile.quickDisplayInput;
    FPoint const origin = other ? profile.quickDisplayOriginOther : profile.quickDisplayOrigin;
    constexpr FSize kPicture = {1025, 683};  // inside the frame, from its origin on

    if (Carve(EImage::QuickDisIn, 3, FPixmap::Flt32RGB, size)) {
        auto const& source = *MapOf<FPixelClassFlt32RGB>(EImage::PreprocessOut);
        auto& target = *MapOf<FPixelClassFlt32RGB>(EImage::QuickDisIn);
        int d = m_Settings.IsLow() ? 1 : 2;
        auto divided = [&](FRect const& r) {
            return FRect(r.GetLeft() / d, r.GetTop() / d, r.GetRight() / d, r.GetBottom() / d);
        };
        if (m_Geometry.m_uiISOReduction < 2) {
            FPixelProc2::CropSizeRotateZt6(&source, divided(GetRectFromCamfile("KeepImageArea", *m_pCambData)), size,
                                           size, FRect(0, 0, size.GetCols(), size.GetRows()), 0, false, &target);
        } else {
            int f = static_cast<int>(m_Geometry.m_uiISOReduction);
            FRect active = divided(GetRectFromCamfile("ActiveImageArea", *m_pCambData));
            active.SetCols(active.GetCols() / f);
            active.SetRows(active.GetRows() / f);
            std::memset(target.GetBuffer(), 0, target.GetBytes());
            FPixmapTemplate<FPixelClassFlt32RGB> picture(target.PixelAt(origin.GetX(), origin.GetY()),
                                                         kPicture.GetCols(), kPicture.GetRows(),
                                                         target.GetBytesPerLine());
            FPixelProc2::CropSizeRotateZt6(&source, active, kPicture, kPicture,
                                           FRect(0, 0, kPicture.GetCols(), kPicture.GetRows()), 0, false, &picture);
        }
        ExpandBorders(target, FRect(origin.GetX(), origin.GetY(), origin.GetX() + kPicture.GetCols() - 1,
                                    origin.GetY() + kPicture.GetRows() - 1));
        CacheImageRecord::Of(m_Images[EImage::QuickDisIn].m_pObj)->m_bValid = true;
        m_aUnfinished.pop_back();
        Spill(EImage::QuickDisIn);
        Remove(EImage::QuickDisIn, 3);
    }
}
