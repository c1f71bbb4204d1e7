#include <algorithm>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_ImageProc/Src/FIPManager2/PreprocessWindow.h"
#include "Library/lib_ImageProc/Src/FIPManager2/ReducedPicture.h"
#include "Library/lib_PixelProc2/Src/CamfileAccess.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"

// Makes `output` no larger than the proportions of `expected` allow. A pixel more or less does not count.
static void FitProportions(FSize expected, FSize& output) {
    double wanted = static_cast<double>(expected.GetRows()) / expected.GetCols();
    double have = static_cast<double>(output.GetRows()) / output.GetCols();
    if (have > wanted) {
        int rows = static_cast<int>(output.GetCols() * wanted);
        if (rows < output.GetRows() - 1) output.SetRows(rows);
    } else {
        int columns = static_cast<int>(output.GetRows() / wanted);
        if (columns < output.GetCols() - 1) output.SetCols(columns);
    }
}

void IPManager2::CalculateActiveRect(FSize& expected, FSize& output, FRect& rectangle) {
    FIPManagerRequest& request = *m_pCurrentRequest;
    FSize const asked = request.m_szOutput;
    uint16_t const rotate = m_Settings.m_uiRotate;

    if (m_Geometry.InParts()) {
        // Stage 3 delivers the whole crop; stage 4 enlarges it strip by strip.
        FRect const crop = request.m_rcCrop;
        if (crop.IsEmpty())
            return Fail(ERROR_GEOMETRY, "IPManager2::priStage3ProcessZt7: Cropping rectangle out of bounds.");
        expected = output = FSize(crop.GetCols(), crop.GetRows());
        rectangle = FRect(0, 0, crop.GetCols(), crop.GetRows());
    } else {
        expected = asked;
        if (request.m_rcImage == FRect(-1, -1, -1, -1) || request.m_rcImage == FRect()) {
            request.m_rcImage = rectangle = FRect(0, 0, asked.GetCols(), asked.GetRows());
        }
        FitProportions(expected, output);
        if (m_Settings.m_bLoupeReq && rotate != 0) {
            FRect const active = GetRectFromCamfile("ActiveImageArea", *m_pCambData);
            FRect const c = request.m_rcImage;
            int columns = active.GetCols(), rows = active.GetRows();
            if (rotate == 90) {
                rectangle = FRect(rows - c.GetBottom(), c.GetLeft(), rows - c.GetTop(), c.GetRight());
            } else if (rotate == 180) {
                rectangle =
                    FRect(columns - c.GetRight(), rows - c.GetBottom(), columns - c.GetLeft(), rows - c.GetTop());
            } else if (rotate == 270) {
                rectangle = FRect(c.GetTop(), columns - c.GetRight(), c.GetBottom(), columns - c.GetLeft());
            } else {
                throw FExceptionPixelProc2("CropSizeRotateMore: rotation not 0,90,180, or 270");
            }
            output = rotate == 180 ? asked : FSize(asked.GetRows(), asked.GetCols());
        }
        if (output.GetCols() != asked.GetCols()) {
            FDebugPrintf("Reduce number of Cols in m_pCurrentRequest from %d to %d\n", asked.GetCols(),
                         output.GetCols());
        }
        if (output.GetRows() != asked.GetRows()) {
            FDebugPrintf("Reduce number of Rows in m_pCurrentRequest from %d to %d\n", asked.GetRows(),
                         output.GetRows());
        }
        if (rectangle.GetLeft() >= output.GetCols() || rectangle.GetTop() >= output.GetRows() ||
            rectangle.GetX1() < 0 || rectangle.GetY1() < 0) {
            return Fail(ERROR_GEOMETRY, "IPManager2::priStage3ProcessZt7: Cropping rectangle out of bounds.");
        }
        rectangle.SetRight(std::min(rectangle.GetRight(), output.GetCols()));
        rectangle.SetBottom(std::min(rectangle.GetBottom(), output.GetRows()));
        request.m_rcImage = rectangle;
        request.m_szOutput = output;
    }

    if (m_Settings.m_bZoom) {
        int columns = m_Geometry.m_rcWindow.GetCols() / m_Geometry.m_iZoomDivisor;
        int rows = m_Geometry.m_rcWindow.GetRows() / m_Geometry.m_iZoomDivisor;
        rectangle = rotate % 180 == 0 ? FRect(0, 0, columns, rows) : FRect(0, 0, rows, columns);
    }
}

bool IPManager2::MakeStage2BInputs() {
    if (!m_Settings.m_bReducedImageProc && !m_Settings.m_bZoom && !m_Settings.m_bLoupeReq) return true;
    auto const& blue = *MapOf<FPixelClassFlt32Mono>(EImage::PreprocessBlue);
    auto const& satMap = *MapOf<FPixelClass8Mono>(EImage::PreprocessSatMap);
    if (m_Settings.m_bReducedImageProc) {
        FSize const size = m_Geometry.m_szReduced;
        if (!Carve(EImage::Stage2BBlue, 2, FPixmap::Flt32Mono, size) ||
            !Carve(EImage::Stage2BSatMap, 2, FPixmap::Mono8, size)) {
            return false;
        }
        ReducedPicture const reduced(m_Geometry, *m_pCambData, m_Settings.IsLow());
        reduced.Make(blue, *MapOf<FPixelClassFlt32Mono>(EImage::Stage2BBlue), true);
        reduced.Make(satMap, *MapOf<FPixelClass8Mono>(EImage::Stage2BSatMap));
    } else {
        if (!Carve(EImage::Stage2BBlue, 0, FPixmap::Flt32Mono, m_Geometry.m_szWindow) ||
            !Carve(EImage::Stage2BSatMap, 4, FPixmap::Mono8, m_Geometry.m_szHalfWindow)) {
            return false;
        }
        auto& blueWindow = *MapOf<FPixelClassFlt32Mono>(EImage::Stage2BBlue);
        auto& satWindow = *MapOf<FPixelClass8Mono>(EImage::Stage2BSatMap);
        if (m_Settings.m_bZoom) {
            DetectZoomAreaLuma(blue, blueWindow, m_Geometry.m_rcWindow);
            DetectZoomAreaSatMap(satMap, satWindow, m_Geometry.m_rcHalfWindow);
        } else {
            FRect const active = GetRectFromCamfile("ActiveImageArea", *m_pCambData);
            DetectLoupeAreaLuma(blue, blueWindow, m_Geometry.m_rcWindow, active);
            DetectLoupeAreaSatMap(satMap, satWindow, m_Geometry.m_rcHalfWindow, m_Geometry.m_rcReducedActive);
        }
    }
    MoveOff(EImage::PreprocessBlue, 0);
    MoveOff(EImage::PreprocessSatMap, 4);
    return true;
}

void IPManager2::AllocateStageImgMemory(FSize&, FSize&, FRect& rectangle) {
    FSize const work = m_Geometry.m_szWork;
    if (m_Images[EImage::PreprocessBlue].m_bFound) {
        int g = m_Settings.IsLow() ? 1 : 2;
        Restore(EImage::PreprocessBlue, 0, FPixmap::Flt32Mono, FSize(g * work.GetCols(), g * work.GetRows()));
    }
    if (!m_Images[EImage::PreprocessBlue].m_pObj || !m_Images[EImage::PreprocessSatMap].m_pObj ||
        !MakeStage2BInputs()) {
        return;  // the stage's driver misses its outputs and fails the request
    }
    FSize const size(rectangle.GetCols(), rectangle.GetRows());
    if (!m_Images[EImage::Stage3Out].m_pObj) Carve(EImage::Stage3Out, 1, FPixmap::RGB48, size);
    if (!m_Images[EImage::Stage3Rtnx].m_pObj) Carve(EImage::Stage3Rtnx, 0, FPixmap::SMono16, size);
    if (m_Images[EImage::Stage3ColorSharpL].m_bFound) {
        Restore(EImage::Stage3ColorSharpL, 2, FPixmap::SRGB48, m_Geometry.m_szSharpL);
    } else if (!m_Images[EImage::Stage3ColorSharpL].m_pObj) {
        Carve(EImage::Stage3ColorSharpL, 2, FPixmap::SRGB48, m_Geometry.m_szSharpL);
    }
}
