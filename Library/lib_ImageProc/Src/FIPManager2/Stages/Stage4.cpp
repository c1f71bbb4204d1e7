#include <algorithm>
#include <utility>

#include "Library/lib_ImageProc/Src/FBitMapWriter.h"
#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_ImageProc/Src/FReqManager.h"
#include "Library/lib_Util/Src/FDebug.h"

// Rendering into the output's colours and size, a strip at a time where it is large, and packaging for the caller.

void IPManager2::priStage4ProcessZt6() {
    if (!StartStage(90)) return;
    FIPManagerRequest& request = *m_pCurrentRequest;
    uint32_t firstRow = request.m_uiStripIndex * request.m_uiStripRows;
    if (!m_bStagePrepared) {
        const FSize cut(m_Geometry.m_rcCut.GetCols(), m_Geometry.m_rcCut.GetRows());
        if (!Restore(EImage::Stage3Out, 0, FPixmap::RGB48, cut) ||
            !Restore(EImage::Stage3Rtnx, 0, FPixmap::SMono16, cut)) {
            return Fail(ERROR_MEMORY, "IPManager2::priStage4Process:Cache allocation failed.");
        }

        FSize size = cut;
        if (m_Geometry.InParts()) {
            int left = request.m_szOutput.GetRows() - static_cast<int>(firstRow);
            size = request.m_szOutput;
            if (request.m_uiStripCount > 1) size.SetRows(std::min(static_cast<int>(request.m_uiStripRows), left));
        } else if (m_Settings.m_bZoom) {
            size = FSize(m_Geometry.m_rcZoom.GetCols(), m_Geometry.m_rcZoom.GetRows());
        }
        if (size.GetCols() <= 0 || size.GetRows() <= 0)
            return Fail(ERROR_GEOMETRY, "IPManager2::priStage4Process:Empty output.");
        FPixmap::Type type = m_Settings.m_uiOutFormat == 3 ? FPixmap::RGB48 : FPixmap::RGB24;
        if (!Carve(EImage::Stage4Out, 2, type, size)) {
            return Fail(ERROR_MEMORY, "IPManager2::priStage4Process:Cache allocation failed.");
        }
    }
    if (!LockOutputs({EImage::Stage4Out}, false, "priStage4ProcessZt6: waiting for someone else to process.\n")) return;

    auto stage = std::make_unique<FIPERequestZt7Stage4>();
    stage->m_pStage3Image = MapOf<FPixelClass48RGB>(EImage::Stage3Out);
    stage->m_pStage3ImageRtnx = MapOf<FPixelClass16SMono>(EImage::Stage3Rtnx);
    stage->m_pToneLUT = EntriesOf<uint16_t>(EImage::ToneLUT);
    stage->m_pToneCurveEditorLUT = EntriesOf<uint16_t>(EImage::ToneCurveEditorLUT);
    stage->m_pRtnxLUT = EntriesOf<int32_t>(EImage::RtnxLUT);
    stage->m_pGammaLUT = EntriesOf<uint16_t>(EImage::GammaLUT);
    stage->m_pUngammaLUT = EntriesOf<uint16_t>(EImage::UngammaLUT);
    stage->m_pOutImage = CacheImageRecord::Of(m_Images[EImage::Stage4Out].m_pObj)->m_pPixmap;
    stage->m_uiFirstRow = firstRow;
    stage->m_uiLastRow = firstRow + static_cast<uint32_t>(stage->m_pOutImage->GetRows()) - 1;
    stage->m_szOutput = request.m_szOutput;
    stage->m_rcImage = request.m_rcImage;
    stage->m_bStripOutput = m_Geometry.m_bStripOutput;
    stage->m_bLargeOutput = m_Geometry.m_bLargeOutput;
    stage->m_bSplitOutput = m_Geometry.m_bSplitOutput;
    LendAllOf(*stage, 1, "Stage4Temp");
    PostStage(std::move(stage), 90, 98);
}

void IPManager2::priWaitStage4Process() {
    if (!StageEnded(98)) return;
    FinishStage({EImage::Stage4Out}, STATE_PACKAGE, "priWaitStage4Process");
    if (m_Settings.m_bLoupeReq) {
        Remove(EImage::Stage3Rtnx, 0);
        Remove(EImage::Stage3Out, 0);
        return;
    }
    // The next strip, or the next touch of a tone slider, finds them where they are.
    if (!m_bMemBridgeDisabled && !m_Geometry.InParts()) {
        Spill(EImage::Stage3Rtnx);
        Spill(EImage::Stage3Out);
    }
}

void IPManager2::priPackageFinal() { Package(EImage::Stage4Out); }
void IPManager2::priPackageFinal2() { Package(EImage::QuickDisOut); }

// The caller's pixels read blue, green, red.
template <class Sample>
static void SwapRedAndBlue(unsigned char* rows, const FPixmap& map) {
    for (int y = 0; y < map.GetRows(); ++y) {
        auto* sample = reinterpret_cast<Sample*>(rows + static_cast<ptrdiff_t>(y) * map.GetBytesPerLine());
        for (int x = 0; x < map.GetCols(); ++x, sample += 3) std::swap(sample[0], sample[2]);
    }
}

void IPManager2::Package(EImage number) {
    FIPManagerRequest& request = *m_pCurrentRequest;
    F_ASSERT("Library/lib_ImageProc/Src/FIPManager2", m_Images[number].m_pObj != NULL);
    const FPixmap& map = *CacheImageRecord::Of(m_Images[number].m_pObj)->m_pPixmap;
    if (request.m_pOutput) {  // a measurement wants no picture
        if (request.m_ullOutputBufferSize != 0 && kBitmapHeaderSize + map.GetBytes() > request.m_ullOutputBufferSize) {
            return Fail(ERROR_EXCEPTION, "IPManager2::priPackageFinal: The output does not fit the caller's buffer.");
        }
        bool wide = map.GetPixelType() == FPixmap::RGB48;
        if (ConvertObjectToBitMap(request.m_pOutput, &map, 3, wide ? 48 : 24) != 0) {
            return Fail(ERROR_EXCEPTION, "IPManager2::priPackageFinal: Could not write the output.");
        }
        wide ? SwapRedAndBlue<uint16_t>(request.m_pOutput + kBitmapHeaderSize, map)
             : SwapRedAndBlue<uint8_t>(request.m_pOutput + kBitmapHeaderSize, map);
    }
    bool more = request.m_uiStripIndex + 1 < request.m_uiStripCount;
    FDebugPrintf("priPackageFinal(): Request complete.\n");
    request.m_Status.m_uiState = more ? FAsync::Divided : FAsync::Complete;
}
