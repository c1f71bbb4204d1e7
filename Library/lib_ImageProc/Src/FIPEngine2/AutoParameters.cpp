/*
 * Bins the preprocessed pictures where they lie and derives auto-adjust values from them, each
 * when the request asks for it. Binning rewrites the request's five maps, so a measurement that
 * follows works on the binned ones. To measure, the colour picture and its blue plane are shrunk
 * to one small size and sent through stages 1, 2 and 2B, each fed by the one before, and the
 * developed copy is analysed. These stages run on a changed copy of the job; cancelling ends the
 * measurement after the current stage, without a result.
 */
#include <algorithm>
#include <optional>
#include <vector>

#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustMeasurement.h"
#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
#include "Library/lib_PixelProc2/Src/Preprocess/Binning.h"
#include "Library/lib_PixelProc2/Src/Preprocess/PreprocessWindow.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

constexpr char kNoMemory[] = "priProcessZt7AutoMode(): No memory\n";

// A small copy of the preprocessed picture goes through the stages of a preview and is measured.
class Measurement {
public:
    // The order counts: the area needs the small size, and GetMeasuringDivisor and GetArea must
    // see the job as it came, before MakePreview turns it into that of a preview and clears the
    // ISO reduction that GetArea divides by. m_szFrame is read from m_Job, which therefore is
    // declared before it.
    explicit Measurement(FIPERequestZt7StageAutoParam& request)
        : m_Request(request),
          m_Job(*request.m_pJob),
          m_szFrame(m_Job.m_Geometry.m_szWork),
          m_Scratch(request.m_Scratch) {
        const int factor = GetISOFromCamfile("CaptureISO", *m_Job.m_pCambData) <= 400 ? 6 : 4;
        // A frame of 6000 x 4000 becomes 1000 x 666 up to ISO 400 and 1500 x 1000 above; a side
        // never falls to 0.
        m_szSmall = FSize(std::max(m_szFrame.GetCols() / factor, 1), std::max(m_szFrame.GetRows() / factor, 1));
        m_iReach = kReachAroundPoint * GetMeasuringDivisor(m_Job) / (m_Job.m_Geometry.m_iWorkScale * factor);
        m_rcArea = GetArea();
        MakePreview();
    }

    // Nothing when the request was cancelled on the way.
    std::optional<AutoAdjustValues> Run() {
        // Stage 2B uses up its colour, blue and stage-1 inputs. They are copies here, so the
        // request's pictures keep their content.
        auto colors = Shrink(*m_Request.m_pPreprocessImage);
        auto blue = Shrink(*m_Request.m_pPreprocessedBlue);
        auto quiet = Carve<FPixelClassFlt32RGB>(), linear = Carve<FPixelClassFlt32RGB>();
        auto sharpL = Carve<FPixelClass16SMono>();
        auto developed = Carve<FPixelClass48RGB>();

        FIPERequestZt7Stage1 stage1;
        stage1.m_pPreprocessImage = &colors;
        // Handed over whole, not shrunk like the picture itself, as stages 1 and 2 expect it.
        stage1.m_pGhostMap = m_Request.m_pGhostMap;
        stage1.m_pStage1OutImage = &quiet;
        stage1.m_fScale = std::min(GetScaleX(), GetScaleY());
        if (!RunStage(priProcessZt7Stage1, stage1)) return {};

        FIPERequestZt7Stage2 stage2;
        stage2.m_pStage1Processed = &quiet;
        stage2.m_pGhostMap = m_Request.m_pGhostMap;
        stage2.m_pStage2OutImage = &linear;
        if (!RunStage(priProcessZt7Stage2, stage2)) return {};

        FIPERequestZt7Stage2B stage2B;
        stage2B.m_pStage2Image = &linear;
        stage2B.m_pPreprocessedBlue = &blue;
        stage2B.m_pPreprocessed = &colors;
        stage2B.m_pStage1Img = &quiet;
        stage2B.m_pStage2BOutImage = &developed;
        stage2B.m_pStage2ImageL = &sharpL;
        if (!RunStage(priProcessZt7Stage2B, stage2B)) return {};
        return Measure(developed);
    }

private:
    float GetScaleX() const {
        return static_cast<float>(m_szSmall.GetCols()) / static_cast<float>(m_szFrame.GetCols());
    }
    float GetScaleY() const {
        return static_cast<float>(m_szSmall.GetRows()) / static_cast<float>(m_szFrame.GetRows());
    }

    template <class Pixel>
    FPixmapTemplate<Pixel> Carve() {
        return m_Scratch.CarveMap<Pixel>(m_szSmall.GetCols(), m_szSmall.GetRows(), kNoMemory);
    }
    // Always the whole frame, though at high ISO the source ends earlier: means run farther in a small copy.
    template <class Pixel>
    FPixmapTemplate<Pixel> Shrink(const FPixmapTemplate<Pixel>& source) {
        constexpr unsigned int kTaps = 2;
        const FSize& there = m_Job.m_Geometry.m_szPreprocessed;
        // Multiplied before dividing, as these are whole numbers: with a frame 6000 wide, 3000
        // preprocessed columns and a small copy of 1000, 500 columns are filled, where 3000 / 6000
        // would give 0. The edge is then repeated over the other 500.
        const FSize size(there.GetCols() * m_szSmall.GetCols() / m_szFrame.GetCols(),
                         there.GetRows() * m_szSmall.GetRows() / m_szFrame.GetRows());
        auto small = Carve<Pixel>();
        auto filled = PartOf(small, Whole(size));
        std::vector<unsigned char> tables(
            GetResizeScratchSize({source.GetCols(), source.GetRows()}, size, true, kTaps));
        ResizeImage(&filled, &source, true, RESIZE_LINEAR, kTaps, tables.data(), tables.size());
        if (size != m_szSmall) RepeatEdge(small, Whole(size));
        return small;
    }

    // Inside the active area. Of a binned picture that is its first corner.
    FRect GetArea() const {
        const WorkGeometry& geometry = m_Job.m_Geometry;
        FRect active = geometry.OnWorkGrid(geometry.m_rcActive);
        if (const int reduction = static_cast<int>(geometry.m_uiISOReduction); reduction > 1) {
            active.SetCols(active.GetCols() / reduction);
            active.SetRows(active.GetRows() / reduction);
        }
        // Edges move inwards by a pixel and are then cut to whole numbers, so that no pixel partly
        // outside the area counts: at a scale of 1/6 a left edge of 62 becomes 11 (10.33 + 1) and
        // a right edge of 5950 becomes 990 (991.67 - 1).
        auto scaled = [](int edge, float scale, float inwards) {
            return static_cast<int>(static_cast<float>(edge) * scale + inwards);
        };
        return {scaled(active.GetLeft(), GetScaleX(), 1), scaled(active.GetTop(), GetScaleY(), 1),
                std::min(scaled(active.GetRight(), GetScaleX(), -1), m_szSmall.GetCols()),
                std::min(scaled(active.GetBottom(), GetScaleY(), -1), m_szSmall.GetRows())};
    }

    // Of whatever is asked for, the small copy is developed as a preview.
    void MakePreview() {
        // m_Job is a copy, so the job that the other stages of the request share stays as it is.
        RequestSettings& settings = m_Job.m_Settings;
        settings.m_bReducedImageProc = true;
        settings.m_bLoupeReq = settings.m_bZoom = settings.m_bQuickDisplay = false;
        WorkGeometry& geometry = m_Job.m_Geometry;
        geometry.m_rcReducedKeep = Whole(m_szSmall);
        geometry.m_rcReducedActive = m_rcArea;
        geometry.m_szReduced = geometry.m_szSharpL = m_szSmall;
        geometry.m_uiISOReduction = 0;
    }

    template <class Stage>
    bool RunStage(void (*handler)(Stage&), Stage& stage) {
        stage.m_pJob = &m_Job;
        stage.m_Scratch = m_Request.m_Scratch;
        handler(stage);
        return !m_Job.IsCancelled();
    }

    AutoAdjustValues Measure(const FPixmapTemplate<FPixelClass48RGB>& developed) {
        Zt7StageAutoProcParams params;
        params.m_usColorMode = m_Job.m_Settings.m_usColorModeName;
        params.m_bBnW = m_Job.m_Settings.m_bBnW;
        params.m_bComposed = m_Job.m_Settings.m_bComposed;
        params.m_rcAnalysis = m_rcArea;
        params.m_Point = m_Request.m_Point;
        params.m_iReach = m_iReach;
        ComposedTones tones;
        const AutoAdjustValues values = SetUpAutoAdjustParams(developed, params, tones);
        // The composed range goes straight into the request; for other pictures it stays as it
        // was.
        if (m_Job.m_Settings.m_bComposed)
            m_Request.m_adComposedRange = {tones.m_dBlackLevel, tones.m_dWhiteLevel, tones.m_dRange};
        return values;
    }

    FIPERequestZt7StageAutoParam& m_Request;
    DevelopJob m_Job;  // of the small copy
    const FSize m_szFrame;
    FSize m_szSmall;
    int m_iReach;  // around a picked point: as much of the sensor as when the finished picture is measured
    FRect m_rcArea;
    Scratch m_Scratch;
};

// The smaller pictures lie where the whole frames did. Around what they show its edge goes on, or the filters to come
// would drag darkness in.
void BinPreprocessed(FIPERequestZt7StageAutoParam& request) {
    const DevelopJob& job = *request.m_pJob;
    const WorkGeometry& geometry = job.m_Geometry;
    const Binning binning = GetBinning(static_cast<int>(request.m_uiBinning), geometry.OnWorkGrid(geometry.m_rcActive),
                                       geometry.m_szWork, *job.m_pProfile);
    auto bin = [&](auto& picture, int scale) {
        const Binning own = binning * scale;
        // The blue plane has m_iWorkScale times the columns and rows of the others: with a scale
        // of 2 and 3000 preprocessed columns it gets 6000.
        const auto cols = static_cast<uint32_t>(scale * geometry.m_szPreprocessed.GetCols());
        const auto rows = static_cast<uint32_t>(scale * geometry.m_szPreprocessed.GetRows());
        // Keeps the old size and stride as the source, because picture is next redefined over the
        // same buffer with the binned size.
        const auto frame = picture;
        uint32_t headerSize, bytesPerLine;
        GetFPixmapSizes(frame.GetPixelType(), cols, rows, headerSize, bytesPerLine);
        picture = {frame.GetBuffer(), static_cast<int>(cols), static_cast<int>(rows), static_cast<int>(bytesPerLine)};
        DoBinning(frame, own, picture, request.m_Scratch);
        // The binned content starts at the corner where the active area did: from column 100, 6000
        // columns binned by 2 end at 3100, and what lies around is filled from there.
        const FRect& active = own.activeArea;
        ExpandBorders(picture,
                      FRect(active.GetLeft(), active.GetTop(), active.GetLeft() + active.GetCols() / own.factor,
                            active.GetTop() + active.GetRows() / own.factor));
    };
    bin(*request.m_pPreprocessImage, 1);
    bin(*request.m_pPreprocessedBlue, geometry.m_iWorkScale);  // has the grid of the sensor
    bin(*request.m_pSatMap, 1);
    bin(*request.m_pGhostMap, 1);
    bin(*request.m_pRtnxMap, 1);
}

}  // namespace

void priProcessZt7AutoMode(FIPERequestZt7StageAutoParam& request) {
    FHiResTimer timer;
    timer.Start();
    // First, so that the same picture is measured whether or not it was developed before.
    if (request.m_uiBinning > 1) BinPreprocessed(request);
    if (request.m_bMeasure) {
        const std::optional<AutoAdjustValues> values = Measurement(request).Run();
        // Cancelled: m_Result stays untouched, though the pictures may already be binned.
        if (!values) return;
        request.m_Result = *values;
    }
    FDebugPrintf("Auto calculation time: %f\n", timer.Elapsed());
}
