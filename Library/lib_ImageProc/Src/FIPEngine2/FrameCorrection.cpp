/*
 * Turns raw samples into a colour and a blue picture and repairs both in place. RemoveOffset comes
 * first; CorrectFrame then builds a FrameCorrection for one run, whose steps work on the same
 * pictures in a fixed order, with a check for cancellation after each. Camera type 22 gets
 * m_HighlightPixels, and its presence selects the path within many steps. At low resolution the
 * repairs of the blue picture are skipped, and CopyBlue can fill it from the colours afterwards.
 */
#include "Library/lib_ImageProc/Src/FIPEngine2/FrameCorrection.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <vector>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/BlueDespeckle.h"
#include "Library/lib_PixelProc2/Src/BadPixelZt7/BlueReplacement.h"
#include "Library/lib_PixelProc2/Src/BadPixelZt7/ChromaDespeckle.h"
#include "Library/lib_PixelProc2/Src/BadPixelZt7/ChromaReplacement.h"
#include "Library/lib_PixelProc2/Src/BadPixelZt7/ClusterRepair.h"
#include "Library/lib_PixelProc2/Src/BadPixelZt7/DarkPairs.h"
#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/HighlightBlueMismatch.h"
#include "Library/lib_PixelProc2/Src/Parameters/ImageScores.h"
#include "Library/lib_PixelProc2/Src/Parameters/WhiteBalance.h"
#include "Library/lib_PixelProc2/Src/Preprocess/BlueMismatch.h"
#include "Library/lib_PixelProc2/Src/Preprocess/HighlightPixelLevels.h"
#include "Library/lib_PixelProc2/Src/Preprocess/Qd23HLPsRemoval.h"
#include "Library/lib_PixelProc2/Src/Preprocess/RawOffset.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7BPatternCorrection/BPatternCorrection.h"
#include "Library/lib_PixelProc2/Src/Zt7FPPDCorrection/Zt7FPPDCorrection.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightRestoration.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/PurpleFringe.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/Rationals.h"

namespace {

// The level of black in the raw frame.
unsigned int GetRawOffset(const DevelopJob& job) {
    if (job.m_pParameters->ullProcessVersion == ProcessVersion(3, 0, 0, 0)) return 0;
    return GetUint16FromCamfile("RawOffset", *job.m_pCambData, job.m_pProfile->rawOffsetDefault);
}

// One run. Its steps stand in their order.
class FrameCorrection {
public:
    // Members are initialised in the order of their declaration: m_Readout needs m_Job and
    // m_Profile, and m_Badness needs m_Data. Request, frame and options are held by reference and
    // must outlive the run.
    FrameCorrection(FIPERequest& request, const SensorFrame& frame, const FrameOptions& options)
        : m_Request(request),
          m_Job(*request.m_pJob),
          m_Frame(frame),
          m_Options(options),
          m_Data(*m_Job.m_pCambData),
          m_Profile(*m_Job.m_pProfile),
          m_Readout(m_Job.m_Settings.m_bCroppedReadout ? m_Profile.cropped : m_Profile.full),
          m_rcActive(m_Job.m_Geometry.OnWorkGrid(m_Job.m_Geometry.m_rcActive)),
          m_bLow(m_Job.m_Settings.IsLow()),
          m_fGain(m_Job.m_Capture.m_NoiseParams.m_fPGAGain),
          m_fFNumber(static_cast<float>(RAT2FLOAT(m_Job.m_pParameters->rFNumber))),
          m_Badness(CalculateImgScoreBadness(m_Data)),
          m_Scratch(request.m_Scratch) {
        // Has to wait for the constructor body, as it uses the frame, the camera data and
        // m_Scratch.
        if (m_Job.m_Settings.m_uiCameraType == 22) FindHighlightPixels();
    }

    bool Run();

private:
    // Null for sensors without highlight pixels. The map is first handed to RemoveHighlightPixels,
    // so steps that use it must stay behind that one.
    const FPixmapTemplate<FPixelClass8Mono>* KeptPixels() const {
        return m_HighlightPixels ? &m_HighlightPixels->m_Saturated : nullptr;
    }
    // In which repaired pixels are compared with their neighbours.
    FColorMatrix GetColors() const {
        // The factors must keep this order, since matrix products do not commute.
        return m_Job.m_Capture.m_mtxAutoColorCorrection * FColorMatrix(m_Job.m_Capture.m_cfAutoWBGains);
    }
    // How lights are restored. All frames of a series need the same way.
    bool BypassesHighlightPixels() const { return m_Options.m_usComposed > 0 || m_Job.m_Values.m_bHPByPass; }
    uint32_t GetClusterMargin() const {
        return static_cast<uint32_t>(GetScalarFromCamfile("BadClusterMargin", m_Data, 25));
    }

    void FindHighlightPixels();
    void MatchBlueSamples();
    void LevelHighlightPixels();
    void RemoveHighlightPixels();
    void ReplaceChromaDefects();
    void DespeckleChroma();
    void RepairBlue();
    void RestoreHighlights();

    FIPERequest& m_Request;
    const DevelopJob& m_Job;
    const SensorFrame& m_Frame;
    const FrameOptions& m_Options;
    const FCamdata& m_Data;
    const SensorProfile& m_Profile;
    const Readout& m_Readout;
    const FRect m_rcActive;  // in chroma pixels
    const bool m_bLow;       // both pictures have one size
    const float m_fGain;     // of the sensor, against ISO 100
    const float m_fFNumber;
    const BadnessScore m_Badness;
    // Declared before m_HighlightPixels, whose maps are carved from it, so it is destroyed after
    // them.
    Scratch m_Scratch;

    // Of the older sensor only.
    struct HighlightPixels {
        FPixelProc2::SpecialPixInfo m_Grid;
        FPixmapTemplate<FPixelClassFlt32RGB> m_Samples;  // side by side
        FPixmapTemplate<FPixelClass8Mono> m_Saturated;   // in the chroma picture, where nothing else changes them
    };
    // Empty unless the camera type is 22; the steps use it as their test for the older sensor.
    std::optional<HighlightPixels> m_HighlightPixels;
};

bool FrameCorrection::Run() {
    using Self = FrameCorrection;
    // A step without a `timed` label leaves the timer running, so its time counts towards the next
    // label. The time logged as "Zt7 Defect Correction" thus covers RemoveHighlightPixels,
    // ReplaceChromaDefects, DespeckleChroma and RepairBlue.
    const struct {
        void (Self::*step)();
        const char* name;             // when it was the last one before a cancellation
        const char* timed = nullptr;  // what the time since the last such name went into
    } steps[] = {{&Self::MatchBlueSamples, "114 to 111 convertion", "114 to 111"},
                 {&Self::LevelHighlightPixels, "ApplyLUT&ColorShadingGain", "ApplyLUT&ColorShadingGain"},
                 {&Self::RemoveHighlightPixels, "HLPs Correction"},
                 {&Self::ReplaceChromaDefects, "FPPD&bad pixel Correction of chroma"},
                 {&Self::DespeckleChroma, "Despeckle&Cluster Correction of chroma"},
                 {&Self::RepairBlue, "badpixel&Despeckle&Cluster Correction of luma", "Zt7 Defect Correction"},
                 {&Self::RestoreHighlights, "Highlight Restoration correction", "Zt7 Highlight Restore"}};
    FHiResTimer timer;
    timer.Start();
    for (auto [step, name, timed] : steps) {
        (this->*step)();
        if (timed) {
            timer.Stop();
            FDebugPrintf("%s time: %f\n", timed, timer.Interval());
            timer.Start();
        }
        // This is also asked after the last step, so a run can answer false although every step
        // was done. The pictures keep whatever was changed up to then.
        if (m_Job.IsCancelled()) {
            FDebugPrintf("%s(): Cancelled after %s\n.", m_Options.m_pStage, name);
            return false;
        }
    }
    return true;
}

constexpr char kNoMemory[] = "priProcessZt7PreProcessStage(): No memory\n";

void FrameCorrection::FindHighlightPixels() {
    const int cols = m_Frame.m_Chroma.GetCols(), rows = m_Frame.m_Chroma.GetRows();
    const bool firstCalibration = m_Job.m_pParameters->ullProcessVersion == ProcessVersion(3, 0, 0, 0);
    const FPixelProc2::SpecialPixInfo grid = GetHighlightPixelGrid(m_Data, firstCalibration, cols, rows);
    // The samples get one pixel per grid position. The saturation map has the size of the colour
    // picture, so a pixel has the same coordinates in both. Neither map is cleared here.
    m_HighlightPixels = HighlightPixels{grid,
                                        m_Scratch.CarveMap<FPixelClassFlt32RGB>(
                                            static_cast<int>(grid.countX), static_cast<int>(grid.countY), kNoMemory),
                                        m_Scratch.CarveMap<FPixelClass8Mono>(cols, rows, kNoMemory)};
}

void FrameCorrection::MatchBlueSamples() {
    if (m_bLow || !m_Profile.correctsBlueMismatch) return;
    BchmissmatchCorrectionUsingBData(m_Frame.m_Blue, m_Data, m_Request.m_Scratch, 0);
    // Has to follow the correction above, so that it works with blue samples that are already
    // matched.
    if (m_HighlightPixels) AverageBlueAfterGain(m_Frame.m_Chroma, m_Frame.m_Blue);
}

void FrameCorrection::LevelHighlightPixels() {
    // The samples are gathered before RemoveHighlightPixels changes the picture, because
    // RestoreHighlights needs them at the end.
    if (!m_HighlightPixels) return;
    constexpr const char* kCurves[2][2] = {{"LUT_HI_RR_x1", "LUT_HI_GR_x1"}, {"LUT_LOW_RR_x1", "LUT_LOW_GR_x1"}};
    const bool oldCamera = GetCamsysVersionFromCamfile(m_Data) < 2000;  // before 0.2.0
    HighlightPixelCapture capture;
    capture.lowRes = m_bLow;
    capture.gainBlue = !m_bLow;
    capture.gain = m_fGain;
    // For old cameras the field keeps its default and the camera file is not asked for this gain.
    if (!oldCamera) capture.sensorGain = GetFColorFloatFromCamfile("SensorAdjustmentGainFact", m_Data, FColorFloat(1));
    capture.fstop = m_fFNumber;
    capture.rawOffset = GetRawOffset(m_Job);
    capture.whiteBalance = GetWBShootingFromCamfile(m_Data);
    // The two bools serve as indices 0 and 1: full resolution with a newer camera gives
    // "LUT_HI_RR_x1", low resolution with an old one "LUT_LOW_GR_x1".
    capture.curve = kCurves[m_bLow][oldCamera];
    capture.grid = m_HighlightPixels->m_Grid;
    ApplyLUTColorShadingGaintoHLPs(m_Frame.m_Chroma, m_Frame.m_Blue, m_HighlightPixels->m_Samples, m_Data, capture);
}

void FrameCorrection::RemoveHighlightPixels() {
    if (!m_HighlightPixels) return;
    HighlightPixelFrame frame;
    frame.gain = m_fGain;
    frame.lowRes = m_bLow;
    // The same answer sets correctsBlooming in RestoreHighlights. Both steps must follow one
    // choice, or the lights would be treated in two ways.
    frame.noSaturation = BypassesHighlightPixels();
    frame.composed = m_Options.m_usComposed;
    frame.chromaNoise = m_Options.m_ChromaNoise;
    frame.blueNoise = m_Options.m_BlueNoise;
    Qd23HLPsRemoval(m_Frame.m_Chroma, m_Frame.m_Blue, m_Frame.m_GhostMap, m_HighlightPixels->m_Saturated, frame,
                    m_Request.m_Scratch, m_Job.m_pCancel);
}

void FrameCorrection::ReplaceChromaDefects() {
    using namespace FPixelProc2;
    // Comes before the early return below, so it also runs when the camera file lists no bad
    // pixels.
    if (!m_HighlightPixels) Zt7FPPDCorrectionChroma(m_Frame.m_Chroma, m_Data, m_bLow, m_Profile, m_Readout);

    const std::vector<FBadPixelZt7> defects =
        CreateChromaBadpixelTable(GetDefectTableFromCamfile("BadPixelsChromaZt7", m_Data));
    if (defects.empty()) return;
    DefectSelection selection = {m_Badness.m_uiOffsetLevel, m_Readout};
    // Low resolution on the older sensor selects one level lower: 3 becomes 2, while 0 stays 0.
    if (m_bLow && m_HighlightPixels && selection.badness > 0) --selection.badness;
    FDebugPrintf("Badness: %d\n", static_cast<int>(selection.badness));
    ReplaceBadPixelsSingleZt7(m_Frame.m_Chroma, defects, selection, KeptPixels(), m_Options.m_ChromaNoise, GetColors(),
                              m_bLow, m_Job.m_Settings.m_uiCameraType);
    // Takes the same table and selection as the pass before, but sees the pixels which that pass
    // has already repaired in place.
    ReplaceBadPixelsZt7(m_Frame.m_Chroma, defects, selection, KeptPixels(), m_Options.m_ChromaNoise, m_bLow);
}

void FrameCorrection::DespeckleChroma() {
    using namespace FPixelProc2;
    // The limit itself does not count: a score of exactly 64000 still gets the normal despeckle.
    const bool longExposure = m_Badness.m_fScore > 64000;
    if (longExposure) FDebugPrintf("Long exposure despeckle ON\n");
    DespeckleZt7(m_Frame.m_Chroma, m_Options.m_ChromaNoise, 1, KeptPixels(), GetColors(), longExposure);

    // An offset above the badness leaves no class to repair.
    const auto offset = static_cast<uint32_t>(GetScalarFromCamfile("BCBadnessOffset", m_Data, 1));
    // A badness of 3 with an offset of 1 selects clusters with 2; a badness of 0 stays 0 and the
    // offset is not applied.
    const uint32_t badness = m_Badness.m_uiBadness > 0 ? m_Badness.m_uiBadness - offset : 0;
    RepairBadPixelClustersZt7(m_Frame.m_Chroma, GetDefectTableFromCamfile("BadClustersChromaZt7", m_Data), badness,
                              GetClusterMargin(), KeptPixels(), m_Readout);
}

void FrameCorrection::RepairBlue() {
    using namespace FPixelProc2;
    // At low resolution the colour picture carries the blue that is used, so the steps below would
    // be wasted.
    if (m_bLow) return;
    FPixmapTemplate<FPixelClassFlt32Mono>& blue = m_Frame.m_Blue;
    std::vector<FBadPixelLumaZt7> defects;
    ConvertTabletoZt6Format(GetDefectTableFromCamfile("BadPixelsLumaZt7", m_Data), defects);
    if (!m_HighlightPixels) {
        // Only the phase-detect correction makes this distinction: a single picture uses the full
        // badness and a frame of a series the offset level. The later blue repairs use the offset
        // level for both.
        const uint32_t badness = m_Options.m_usComposed > 0 ? m_Badness.m_uiOffsetLevel : m_Badness.m_uiBadness;
        Zt7FPPDCorrectionLuma(blue, defects, {badness, m_Readout}, m_Data, m_Profile);
        constexpr float kFullPattern = 3, kNoPattern = 6;
        const float aperture = GetFloatFromCamfile("CaptureAperture", m_Data, 8);
        // The strength falls in a straight line from 1 at aperture 3 to 0 at 6. Aperture 4.5 gives
        // (6 - 4.5) / 3 = 0.5; 2.8 gives about 1.07 and is held at 1; 8 gives a negative value, so
        // the correction is skipped.
        const float strength = std::min((kNoPattern - aperture) / (kNoPattern - kFullPattern), 1.0f);
        if (strength > 0) BPatternCorrection(blue, strength, m_fGain, m_Request.m_Scratch);
    }

    const DefectSelection selection = {m_Badness.m_uiOffsetLevel, m_Readout};
    Scratch scratch(m_Request.m_Scratch);
    const auto marks = scratch.CarveMap<FPixelClass8Mono>(blue.GetCols(), blue.GetRows(), kNoMemory);
    if (!defects.empty()) {
        // Carved memory is not assumed to be zero. The map is cleared before the single-pixel pass
        // gets it and is handed on to ReplaceBadPixelsBlueZt7 below.
        std::memset(marks.GetBuffer(), 0, marks.GetBytes());
        BadPixelDirectionalCorrectionSingleBlueZt7(blue, defects, selection, &marks);
        DarkPixelPairOffsetBlueZt7(blue, defects, selection, m_Data, m_Profile, m_Job.m_Settings.m_uiCameraType);
    }
    DespeckleDarkPairsBlueZt7(blue, m_Options.m_BlueNoise, 1, 10);
    ReplaceBadPixelsBlueZt7(blue, defects, selection, &marks);
    DespeckleBlueZt7(blue, m_Options.m_BlueNoise, 1, m_rcActive, m_Job.m_Settings.m_eImageSize);
    // Clusters come last, so this repair works on a blue picture whose single defects and specks
    // have already been treated.
    RepairBadPixelClustersBlueZt7(blue, GetDefectTableFromCamfile("BadClustersLumaZt7", m_Data),
                                  m_Badness.m_uiOffsetLevel, GetClusterMargin(), m_Readout);
}

void FrameCorrection::RestoreHighlights() {
    if (m_Profile.correctsBlueMismatch) {
        // Only for a single picture at full resolution whose gain is exactly 1, which is ISO 100.
        if (!m_bLow && m_fGain == 1 && m_Options.m_usComposed == 0)
            FPixelProc2::HighlightBlueMismatch(m_Frame.m_Blue, m_Job.m_Settings.m_uiCameraType, m_rcActive);
        // This works on the colour picture, so unlike the step above it also runs at low
        // resolution, at other gains and for frames of a series.
        if (GetUint16FromCamfile("CAMERAID", m_Data) == 80)
            Zt7PurpleFringeCorr(m_Frame.m_Chroma, FColorFloat32(m_Job.m_Capture.m_cfAutoWBGains), m_rcActive,
                                m_Job.m_Capture.m_mtxAutoColorCorrection, m_Request.m_Scratch);
    }

    stNewhighlightData capture;
    // The gains and the matrix are read from the camera file here, whereas GetColors takes them
    // from the capture values of the job.
    capture.wbGain = FColorFloat32(GetFColorFloatFromCamfile("AutoWBGain", m_Data));
    capture.colorMatrix = GetColorMatrixFromCamfile("AutoCCMatrix", m_Data);
    capture.isoGain = m_fGain;
    // Clipped lights of a series come from its next frame.
    if (m_Options.m_usComposed == 0) capture.digitalISOGain = FColorFloat32(m_Job.m_Capture.m_cfDigitalISOGain);
    capture.activeArea = m_rcActive;
    capture.correctsBlooming = BypassesHighlightPixels();
    capture.fstop = m_fFNumber;
    // The samples were levelled before the highlight pixels were taken out of the picture; the
    // grid tells where in the frame they belong.
    if (m_HighlightPixels) {
        capture.highlightPixels = &m_HighlightPixels->m_Samples;
        capture.highlightPixelGrid = m_HighlightPixels->m_Grid;
    }
    // The older sensor passes null because RemoveHighlightPixels has already been given the ghost
    // map; handing it over again would let two steps work on it. The step stands last, so lights
    // are restored from repaired pixels.
    Zt7KestaHighlightRestoration2(m_Frame.m_Chroma, capture, m_Data, m_Profile, m_Frame.m_SatMap,
                                  m_HighlightPixels ? nullptr : &m_Frame.m_GhostMap, m_Request.m_Scratch);
}

}  // namespace

void RemoveOffset(const DevelopJob& job, unsigned char* raw, FPixmapTemplate<FPixelClassFlt32RGB>& chroma,
                  FPixmapTemplate<FPixelClassFlt32Mono>& blue) {
    const uint64_t version = job.m_pParameters->ullProcessVersion;
    const bool columnGains = version == ProcessVersion(3, 0, 0, 0) || version == ProcessVersion(3, 0, 0, 1);
    // The samples are scaled by the inverse of the sensor gain, so a gain of 4 gives a factor of
    // 0.25. The gain must not be 0.
    const RawScaling scaling = {GetRawOffset(job), 1 / job.m_Capture.m_NoiseParams.m_fPGAGain,
                                job.m_Capture.m_cfDigitalISOGain, job.m_pProfile->limitsAllRawSamples};
    // A template, so that both raw layouts share one choice between the two conversions.
    auto convert = [&]<class Pixel>(const FPixmapTemplate<Pixel>& samples) {
        if (columnGains) {
            applyCGCAndRemoveOffset(samples, chroma, blue, *job.m_pCambData, scaling);
        } else {
            removeOffset(samples, chroma, blue, scaling);
        }
    };
    // The resolution decides how the bytes are read. The buffer must hold as many raw pixels as
    // the colour picture has, in the layout that belongs to it, as no size is checked here.
    if (job.m_Settings.IsLow()) {
        convert(FPixmapTemplate<FPixelClassFlt32RGB>(raw, chroma.GetCols(), chroma.GetRows()));
    } else {
        convert(FPixmapTemplate<FPixelClass32RGBBBB>(raw, chroma.GetCols(), chroma.GetRows()));
    }
}

// The object lives for this call only, so nothing may keep pointers to its sample or saturation
// maps afterwards.
bool CorrectFrame(FIPERequest& request, const SensorFrame& frame, const FrameOptions& options) {
    return FrameCorrection(request, frame, options).Run();
}

void CopyBlue(const FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClassFlt32Mono>& blue) {
    // Rows are shared out in bands, one group per core. `last` belongs to the band, hence the `<=`
    // below; with `<` the last row of each band would keep its old blue. The blue picture must be
    // at least as large as the image, since the loop runs over the image's size.
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            for (int x = 0; x < image.GetCols(); ++x) *blue.PixelAt(x, y) = image.PixelAt(x, y)->b;
        }
    });
    FDebugPrintf("LOW res image. Copying 111 blue to blue buffer after all pre proc.\n");
}
