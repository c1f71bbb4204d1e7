/*
 * Develops a small picture for quick display in one request, by calling the handlers of stages 1,
 * 2 and 4 as plain functions. The input is fitted to the reduced size and cleared of noise; from
 * that result come both the Retinex map and the colour-corrected picture. Both are cut to the same
 * trim rectangle, turned to the output size and joined in stage 4. Stage 3 is not called, so its
 * colour mixing for black and white is done here. Intermediate pictures are carved from scratch
 * memory.
 */
#include <type_traits>

#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Filters/CropSizeRotate.h"
#include "Library/lib_PixelProc2/Src/Parameters/ImageScores.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
#include "Library/lib_PixelProc2/Src/Preprocess/ReducedPicture.h"
#include "Library/lib_PixelProc2/Src/Retinex/RetinexMap.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Zt7Stage2BMain.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/ColorMixing.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

using namespace FPixelProc2;

namespace {

constexpr char kNoMemory[] = "priProcessZt7StageQuickDis(): No memory\n";

// Develops the small picture step by step. Stages without a quick form work as in any other develop.
class QuickDisplay {
public:
    // The geometry is bound through m_Job, so m_Job has to stay declared before m_Geometry:
    // members are initialised in the order of their declaration.
    explicit QuickDisplay(FIPERequestZt7StageQuickDis& request)
        : m_Request(request), m_Job(*request.m_pJob), m_Geometry(m_Job.m_Geometry), m_Scratch(request.m_Scratch) {}

    void Run() {
        // The map and the colours both start from the quiet picture, so noise reduction has to
        // come first. A cancelled stage may leave its output half done, which is why the job is
        // asked again before that output is used.
        const Colors quiet = ReduceNoise(FitFrame());
        if (m_Job.IsCancelled()) return;
        const Map retinex = MakeMap(quiet);
        const Colors linear = CorrectColors(quiet);
        if (m_Job.IsCancelled()) return;
        Finish(Turn(Cut(linear)), Turn(retinex));
    }

private:
    using Colors = FPixmapTemplate<FPixelClassFlt32RGB>;
    using Image = FPixmapTemplate<FPixelClass48RGB>;
    using Map = FPixmapTemplate<FPixelClass16SMono>;

    template <class Pixel>
    FPixmapTemplate<Pixel> Carve(const FSize& size) {
        return m_Scratch.CarveMap<Pixel>(size.GetCols(), size.GetRows(), kNoMemory);
    }
    // With the memory that is left.
    template <class Stage>
    Stage GetParamForQuickDis() const {
        Stage stage;
        stage.m_pJob = &m_Job;
        stage.m_Scratch = m_Request.m_Scratch;
        return stage;
    }

    Colors FitFrame() {
        const Colors& small = *m_Request.m_pInImage;
        // A picture that already has the reduced size is used as it stands, and nothing is carved
        // for it.
        if (FSize(small.GetCols(), small.GetRows()) == m_Geometry.m_szReduced) return small;
        // Which part of the small picture to use depends on the profile and on m_bOtherFrame.
        const FRect& picture = m_Job.m_pProfile->QuickDisplay(m_Job.m_Settings.m_bOtherFrame).picture;
        Colors fitted = Carve<FPixelClassFlt32RGB>(m_Geometry.m_szReduced);
        MakeReducedPicture(small, picture, fitted, m_Geometry.m_rcReducedActive);
        return fitted;
    }

    Colors ReduceNoise(const Colors& picture) {
        Colors quiet = Carve<FPixelClassFlt32RGB>(m_Geometry.m_szReduced);
        auto stage = GetParamForQuickDis<FIPERequestZt7Stage1>();
        stage.m_pPreprocessImage = &picture;
        stage.m_pGhostMap = m_Request.m_pGhostMap;
        stage.m_pStage1OutImage = &quiet;
        priProcessZt7Stage1(stage);
        return quiet;
    }

    // The gain is computed inside the active rectangle only; RepeatEdge then fills the rest of the
    // map from it. The returned part covers the trim rectangle, the same one that Cut uses, so map
    // and picture match pixel for pixel.
    Map MakeMap(const Colors& picture) {
        const Map map = Carve<FPixelClass16SMono>(m_Geometry.m_szReduced);
        RetinexCapture capture;
        capture.m_iISO = static_cast<int>(GetISOFromCamfile("CaptureISO", *m_Job.m_pCambData));
        // A composed picture is divided by the mean of its frame ratios; otherwise the divisor
        // keeps its default.
        if (m_Job.m_Settings.m_bComposed) {
            capture.m_dDivisor = MeanOfFrames({m_Job.m_Frames.m_pFrameRatioD, FrameStatistics::kMostFrames});
        }
        const FRect& all = m_Geometry.m_rcReducedActive;
        GenerateRetinexLogGain(PartOf(picture, all), PartOf(map, all), capture, m_Request.m_Scratch, m_Job.m_pCancel);
        RepeatEdge(map, all);
        return PartOf(map, m_Geometry.m_rcTrim);
    }

    Colors CorrectColors(const Colors& picture) {
        Colors linear = Carve<FPixelClassFlt32RGB>(m_Geometry.m_szReduced);
        auto stage = GetParamForQuickDis<FIPERequestZt7Stage2>();
        stage.m_pStage1Processed = &picture;
        stage.m_pGhostMap = m_Request.m_pGhostMap;
        stage.m_pStage2OutImage = &linear;
        priProcessZt7Stage2(stage);
        return linear;
    }

    Image Cut(const Colors& linear) {
        const Image image = Carve<FPixelClass48RGB>(SizeOf(m_Geometry.m_rcTrim));
        Zt7Stage2BMainQuickDis(image, PartOf(linear, m_Geometry.m_rcTrim), m_Job);
        // In the full develop stage 3 does this mixing.
        if (m_Job.m_Settings.m_bBnW) XDoColorMixing(image, m_Job.m_Values.m_cfMix);
        return image;
    }

    // As the caller sees it.
    template <class Pixel>
    FPixmapTemplate<Pixel> Turn(const FPixmapTemplate<Pixel>& picture) {
        // Maps the whole source onto the whole output, so a source of another size is scaled too.
        // The pixel type picks the function at compile time: one for the 48-bit picture, one for
        // the mono map.
        const FSize size(picture.GetCols(), picture.GetRows()), seen = m_Geometry.m_szOutput;
        FPixmapTemplate<Pixel> turned = Carve<Pixel>(seen);
        if constexpr (std::is_same_v<Pixel, FPixelClass48RGB>) {
            CropSizeRotateZt6(&picture, Whole(size), size, seen, Whole(seen), m_Job.m_Settings.m_uiRotate, true,
                              &turned);
        } else {
            CropSizeRotateMono(&picture, Whole(size), size, seen, Whole(seen), m_Job.m_Settings.m_uiRotate, &turned);
        }
        return turned;
    }

    void Finish(const Image& image, const Map& retinex) {
        auto stage = GetParamForQuickDis<FIPERequestZt7Stage4>();
        // Copies only the FinishingLUTs part of the request into the stage; the other fields are
        // set one by one below.
        static_cast<FinishingLUTs&>(stage) = m_Request;
        stage.m_pStage3Image = &image;
        stage.m_pStage3ImageRtnx = &retinex;
        stage.m_pOutImage = m_Request.m_pOutImage;
        stage.m_cfGains = m_Job.m_Values.m_cfColorAdjust;
        priProcessZt7Stage4(stage);
    }

    FIPERequestZt7StageQuickDis& m_Request;
    const DevelopJob& m_Job;
    const WorkGeometry& m_Geometry;
    Scratch m_Scratch;
};

}  // namespace

void priProcessZt7StageQuickDis(FIPERequestZt7StageQuickDis& request) {
    FDebugPrintf("+++++++++++++++++++++++++priProcessZt7StageQuickDis+++++++++++++++++++++++++\n");
    FHiResTimer timer;
    timer.Start();
    QuickDisplay(request).Run();
    FDebugPrintf("Quick display time: %f\n", timer.Elapsed());
}
