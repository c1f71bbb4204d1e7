/*
 * Renders the stage 3 picture through the lookup tables into the output's pixel format and writes
 * the result to the caller's buffer as a bitmap. A large output is made in strips: each request
 * names one strip, and the process step works out its rows from the strip's index. Packaging then
 * reports the request as divided while strips remain and as complete after the last. The tables
 * must be filled before the process step runs, which the order of states sees to.
 */
#include <algorithm>

#include "Library/lib_ImageProc/Src/FBitMapWriter.h"
#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_Util/Src/FDebug.h"

// Rendering into the output's colours and size, a strip at a time where it is large, and packaging for the caller.
StageRule Stage4Rule(const DevelopJob& job) {
    using enum EImage;
    const StageValues& values = job.m_Values;
    auto defringe = [](const char* name, const StageValues::Defringe& fringe) {
        return FString(",%s(bOn%d,fHue%g,fAmnt%g,fFuzz%g)", name, fringe.m_bOn, fringe.m_dHue, fringe.m_dSecond,
                       fringe.m_dThird);
    };
    // The tables are not among the images in reads, yet they shape the pixels. Their texts are
    // therefore part of this stage's settings, and a change of tone, tone curve or output format
    // changes both.
    FString settings = defringe("DFG", values.m_Green) + defringe("DFM", values.m_Magenta) + ToneText(job);
    settings += FString(",ColAdj(R%g,G%g,B%g),Sat%g,Retinex%g,LV(bOn%d, fAmnt%g, fMidPt%g)", values.m_cfColorAdjust.r,
                        values.m_cfColorAdjust.g, values.m_cfColorAdjust.b, values.m_dSaturation, values.m_dRetinex,
                        values.m_bLV, values.m_dLVAmount, values.m_dLVMidPoint);
    settings += ToneCurveText(job) + OutputText(job);
    // Format 3 gives 48-bit pixels and any other value 24-bit ones. priMakeGammaLUT makes the same
    // test to choose 16 or 8 bits, so the two must be changed together.
    const FPixmap::Type type = job.m_Settings.m_uiOutFormat == 3 ? FPixmap::RGB48 : FPixmap::RGB24;
    return {
        .state = STATE_STAGE4,
        .reads = {Stage3Out, Stage3Rtnx},  // and the tables
        .makes = {{Stage4Out, "-Stage4-", kSurface2, type, job.m_Geometry.m_szDelivered}},
        .settings = settings,
    };
}

void IPManager2::priStage4ProcessZt6() {
    if (!StartStage(90)) return;
    const FIPManagerRequest& request = *m_pCurrentRequest;
    // Strips count from zero: index 2 with 1024 rows for each strip starts at row 2048.
    const uint32_t firstRow = request.m_uiStripIndex * request.m_uiStripRows;
    if (!m_bStagePrepared) {
        // This is a reference into the picture table, so the shortened height is in place before
        // Carve is called.
        FSize& size = m_Pictures[EImage::Stage4Out].m_szImage;
        if (m_Job.m_Geometry.m_uiStripCount > 1) {
            // The last strip takes what is left. With 2500 rows delivered and strips of 1024,
            // index 2 starts at 2048 and gets 452 rows. Index 3 would get 2500 - 3072 = -572,
            // which the test for an empty output below turns into an error.
            const int left = m_Job.m_Geometry.m_szDelivered.GetRows() - static_cast<int>(firstRow);
            size.SetRows(std::min(static_cast<int>(request.m_uiStripRows), left));
        }
        if (size.GetCols() <= 0 || size.GetRows() <= 0) {
            throw StageFailure{ERROR_GEOMETRY, "IPManager2::priStage4Process:Empty output."};
        }
        if (!PlaceInputs(Stage4Rule(m_Job).reads) || !m_Pictures.Carve(EImage::Stage4Out)) {
            throw StageFailure{ERROR_MEMORY, "IPManager2::priStage4Process:Cache allocation failed."};
        }
    }
    if (!LockOutputs({EImage::Stage4Out}, false, "priStage4ProcessZt6: waiting for someone else to process.\n")) return;

    auto stage = std::make_unique<FIPERequestZt7Stage4>();
    stage->m_pStage3Image = m_Pictures.MapOf<FPixelClass48RGB>(EImage::Stage3Out);
    stage->m_pStage3ImageRtnx = m_Pictures.MapOf<FPixelClass16SMono>(EImage::Stage3Rtnx);
    LendTables(*stage);
    // Taken from the record and not through MapOf, which needs a fixed pixel class: the format of
    // this output is chosen at run time.
    stage->m_pOutImage = m_Pictures.RecordOf(EImage::Stage4Out).m_pPixmap;
    stage->m_uiFirstRow = firstRow;
    // The last row is inclusive: 452 rows from row 2048 end at row 2499.
    stage->m_uiLastRow = firstRow + static_cast<uint32_t>(stage->m_pOutImage->GetRows()) - 1;
    stage->m_cfGains = m_Job.m_Values.m_cfColorAdjust;
    stage->m_Scratch = m_Pictures.LendAllOf(kSurface1, "Stage4Temp");
    PostStage(std::move(stage));
}

// The next strip, or the next touch of a tone slider, finds the stage's inputs where they are.
void IPManager2::priWaitStage4Process() {
    if (StageEnded(98)) FinishStage(STATE_PACKAGE, "priWaitStage4Process");
}

void IPManager2::priPackageFinal() {
    Package(EImage::Stage4Out);
    if (!m_bGPUProcessing) return;
    FGPUDebugLogPrintf(m_sGPULogPath.data(), "*****   priPackageFinal(): Request complete   *****\n");
}
void IPManager2::priPackageFinal2() {
    Package(EImage::QuickDisOut);
    m_Pictures.Remove(EImage::QuickDisOut);  // no other request wants it
}

// Writes the picture only if the caller gave a buffer, but sets the final state in either case.
// That state is what makes priProcessIdle end the request.
void IPManager2::Package(EImage number) {
    FIPManagerRequest& request = *m_pCurrentRequest;
    F_ASSERT("Library/lib_ImageProc/Src/FIPManager2", m_Pictures[number].m_pObj != NULL);
    const FPixmap& map = *m_Pictures.RecordOf(number).m_pPixmap;
    if (request.m_pOutput) {  // a measurement wants no picture
        // A buffer size of zero means that none was stated, and the comparison is left out.
        // Otherwise the bitmap header counts towards the size as well as the pixels.
        if (request.m_ullOutputBufferSize != 0 && kBitmapHeaderSize + map.GetBytes() > request.m_ullOutputBufferSize) {
            throw StageFailure{ERROR_EXCEPTION,
                               "IPManager2::priPackageFinal: The output does not fit the caller's buffer."};
        }
        if (ConvertObjectToBitMap(request.m_pOutput, map) != 0) {
            throw StageFailure{ERROR_EXCEPTION, "IPManager2::priPackageFinal: Could not write the output."};
        }
    }
    // With three strips, indexes 0 and 1 end as Divided and index 2 as Complete. EndRequest keeps
    // the geometry's parts after a divided request for the strip that follows.
    const bool more = request.m_uiStripIndex + 1 < m_Job.m_Geometry.m_uiStripCount;
    FDebugPrintf("priPackageFinal(): Request complete.\n");
    request.m_Status.m_uiState = more ? FAsync::Divided : FAsync::Complete;
}
