#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "Library/lib_ImageProc/Src/ComposedCapture.h"
#include "Library/lib_ImageProc/Src/FAsync.h"
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustValues.h"
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/PickedPoint.h"
#include "Library/lib_PixelProc2/Src/Parameters/AutoAdjustParams.h"
#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "interface/EngineInterface.h"

// What the pipeline manager posts to the stage executor: one request a stage. The manager fills it whole, posts it, and
// touches it again when its status is no longer busy. Images are borrowed; they lie on locked surfaces.
//
// A stage only reads its inputs, which are const here, except for those marked "used up": the manager has kept those
// elsewhere, as far as anybody wants them again. What the numbers mean at each hand-over, with
//   P = "SensorISO" / 100, C = capture ISO / 100 (m_Capture.m_fISOGain), w = the white-balance gains, green 1,
// and as an example a mid grey (127 of 255) at capture ISO 400, sensor ISO 200, w = (1.5, 1, 1.3):
//
//   raw frame         work grid     counts, black at "RawOffset"; up to 16383                      2474, 2687, 2540
//   preprocessed      work grid     (count - black) / P: the same light gives the same number at   213, 319.5, 246
//                                   any sensor ISO; without w; below 0 for noise, up to 14000 / P
//   its blue plane    blue grid     the same, up to 14300 / P                                      246
//   saturation map    work grid     0 to 255: share of clipped green around                        0
//   retinex map       work grid     1024 x natural logarithm, positive in the dark, 16 bits        284
//   after stage 1     work grid     as what came in                                                213, 319.5, 246
//   after stage 2     work grid     x C: 16384 is white; with w, in the primaries of colour        1279, 1277, 1283
//                                   space 2, linear; below 0 and beyond white too
//   after stage 2B    blue grid     as stage 2, cut to 0 to 65535                                  1278, 1276, 1282
//     its sharp-L     blue grid     4 x luma detail on that scale, 16 bits with a sign             0
//   after stage 3     the output's  as stage 2B; 32767 at most where it resamples                  1278, 1276, 1282
//   tone table        65536 a       in: the scale of stage 3, all from 16384 on is white;          14023, 13992, 14085
//                     channel       out: linear light, 65535 is white
//   after stage 4     the output's  display values of the output space                             32763, 32729, 32830
//
// C acts once, in the colour matrix of stage 2. P acts in the preprocessing alone; stage 2 gets it only to find clipped
// highlights again. A sensor with a digital ISO gain multiplies by that gain where it divides by P.
//
// A composed picture has its brightest spot at 9000, whatever C and P are. The same grey beside a spot that is 7 times
// as bright:
//
//   composed          work grid     mean of the frames, each times its exposure ratio; without w   867, 1300, 1000
//   its maps          work grid     saturation: 1 where 9000 is reached; retinex as above          0; 1443
//   after stage 2     work grid     not x C; with w, and with 0.7 of its colour                    1300, 1300, 1300
//   after stage 2B    blue grid     9000 x (value / 9000)^(1 / 2.4)                                4015
//   tone table                      in: (value - black) x 16384 / (white - black) of its range     7310
//   after stage 4     the output's  display values, with all of its colour                         38200
class FIPERequest {
public:
    enum EType : uint32_t {
        ComposeSetup = 0,
        ComposeStage = 1,
        PreprocessStage = 2,
        Stage1 = 3,
        Stage2 = 4,
        Stage2B = 5,
        Stage3 = 6,
        Stage4 = 7,
        GenerateToneLUT = 8,
        StageQuickDis = 9,
        StageAutoParam = 10,
        GPUCombineStageParam = 11,
        TypeCount = 12
    };

    virtual ~FIPERequest() = default;
    virtual uint32_t Type() const = 0;

    FAsync m_Status;

    const DevelopJob* m_pJob = nullptr;  // one for all stages of a request

    // Work memory, not cleared; empty when there was no room.
    MEM_INFO m_Scratch;
    MEM_INFO m_SecondScratch;  // of stage 2B
    std::string m_sGPULogPath;
};

template <FIPERequest::EType type>
class FIPERequestOf : public FIPERequest {
public:
    uint32_t Type() const override { return type; }
};

// The raw image has the size of the work grid: pixels of FPixelClass32RGBBBB, or of FPixelClassFlt32RGB
// when the job is a low one.
class FIPERequestZt7ComposeSetup : public FIPERequestOf<FIPERequest::ComposeSetup> {
public:
    unsigned char* m_pRawImage = nullptr;
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStageComposeSetupRGB = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pStageComposeSetupBlue = nullptr;
};

// Adds a frame to the composition.
class FIPERequestZt7ComposeStage : public FIPERequestOf<FIPERequest::ComposeStage> {
public:
    uint16_t m_usFrameNumber = 1;
    bool m_bLastFrame = false;
    float m_fExposureTime = 0;                                    // of the longest frame
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pSetupRGB = nullptr;  // used up, as the next one
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pSetupBlue = nullptr;
    // What grows from the first frame to the last, which makes the preprocessed picture of it.
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStageComposeOutImage = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pStageComposeBlue = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pStageComposeScaleMap = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pStageComposeScaleMapBlue = nullptr;
    FPixmapTemplate<FPixelClass8Mono>* m_pGhostMap = nullptr;
    ComposedCapture m_Capture;
    // Good after the last frame.
    FPixmapTemplate<FPixelClass8Mono>* m_pSatMapOut = nullptr;
    FPixmapTemplate<FPixelClass16SMono>* m_pRtnxMapOut = nullptr;
};

class FIPERequestZt7PreprocessStage : public FIPERequestOf<FIPERequest::PreprocessStage> {
public:
    unsigned char* m_pRawImage = nullptr;
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStagePreOutImage = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pStagePreOutBlue = nullptr;
    FPixmapTemplate<FPixelClass8Mono>* m_pSatMap = nullptr;
    FPixmapTemplate<FPixelClass8Mono>* m_pGhostMap = nullptr;  // the DRE map of the second engine
    FPixmapTemplate<FPixelClass16SMono>* m_pRtnxMap = nullptr;
};

// Makes the preprocessed picture smaller where high ISO asks for it, and measures it.
class FIPERequestZt7StageAutoParam : public FIPERequestOf<FIPERequest::StageAutoParam> {
public:
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pPreprocessImage = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pPreprocessedBlue = nullptr;
    FPixmapTemplate<FPixelClass8Mono>* m_pSatMap = nullptr;
    FPixmapTemplate<FPixelClass8Mono>* m_pGhostMap = nullptr;
    FPixmapTemplate<FPixelClass16SMono>* m_pRtnxMap = nullptr;
    // 2 to 4: bin all five by that where they lie. They come with the size of the raw frame and are left with that of
    // the job's preprocessed pictures. Otherwise its geometry tells whether they are binned.
    uint32_t m_uiBinning = 0;
    bool m_bMeasure = false;               // fill the results
    std::optional<PictureOffset> m_Point;  // of the whole picture, where one was picked

    AutoAdjustValues m_Result;                                                 // out
    std::array<double, 3> m_adComposedRange = DevelopJob().m_adComposedRange;  // out, of a composed picture
};

class FIPERequestZt7Stage1 : public FIPERequestOf<FIPERequest::Stage1> {
public:
    const FPixmapTemplate<FPixelClassFlt32RGB>* m_pPreprocessImage = nullptr;
    const FPixmapTemplate<FPixelClass8Mono>* m_pGhostMap = nullptr;  // of the whole preprocessed picture, or null
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStage1OutImage = nullptr;
    float m_fScale = 1;  // of a small copy that is only measured
};

class FIPERequestZt7Stage2 : public FIPERequestOf<FIPERequest::Stage2> {
public:
    const FPixmapTemplate<FPixelClassFlt32RGB>* m_pStage1Processed = nullptr;
    const FPixmapTemplate<FPixelClass8Mono>* m_pGhostMap = nullptr;  // the same; second engine only
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStage2OutImage = nullptr;
};

class FIPERequestZt7Stage2B : public FIPERequestOf<FIPERequest::Stage2B> {
public:
    const FPixmapTemplate<FPixelClassFlt32RGB>* m_pStage2Image = nullptr;
    const FPixmapTemplate<FPixelClass8Mono>* m_pSatMap = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pPreprocessedBlue = nullptr;  // used up
    // These two are used up by writing the output: they lie in its memory.
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pPreprocessed = nullptr;
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStage1Img = nullptr;
    FPixmapTemplate<FPixelClass48RGB>* m_pStage2BOutImage = nullptr;
    FPixmapTemplate<FPixelClass16SMono>* m_pStage2ImageL = nullptr;  // sharp-L, an output too
    // m_SecondScratch has room for a saturation map of the output's size.
    double m_dSignalMaximum = 0;                 // out
    FPixelProc2::AutoAdjustParams m_AutoAdjust;  // out
};

class FIPERequestZt7Stage3 : public FIPERequestOf<FIPERequest::Stage3> {
public:
    FPixmapTemplate<FPixelClass48RGB>* m_pStage2BImage = nullptr;  // used up
    const FPixmapTemplate<FPixelClass16SMono>* m_pStage2ImageL = nullptr;
    const FPixmapTemplate<FPixelClass16SMono>* m_pRtnxImage = nullptr;
    FPixmapTemplate<FPixelClass48RGB>* m_pOutImage = nullptr;
    FPixmapTemplate<FPixelClass16SMono>* m_pOutImageRtnx = nullptr;
};

// What the colours pass when they are finished.
struct FinishingLUTs {
    const uint16_t* m_pToneLUT = nullptr;             // 3 x 65,536
    const uint16_t* m_pToneCurveEditorLUT = nullptr;  // 3 x 65,536
    const int32_t* m_pRtnxLUT = nullptr;              // 65,536
    const uint16_t* m_pGammaLUT = nullptr;
    const uint16_t* m_pUngammaLUT = nullptr;
};

class FIPERequestZt7Stage4 : public FIPERequestOf<FIPERequest::Stage4>, public FinishingLUTs {
public:
    const FPixmapTemplate<FPixelClass48RGB>* m_pStage3Image = nullptr;
    const FPixmapTemplate<FPixelClass16SMono>* m_pStage3ImageRtnx = nullptr;
    FPixmap* m_pOutImage = nullptr;
    // The rows of the finished picture that the output image shows. The stage-3 image has its size too, unless it is
    // enlarged or a zoom shows a part of it.
    uint32_t m_uiFirstRow = 0;
    uint32_t m_uiLastRow = 0;
    FColorFloat m_cfGains;  // of the colour adjustment; monochrome: the toning colour
};

class FIPERequestGenerateToneLUT : public FIPERequestOf<FIPERequest::GenerateToneLUT> {
public:
    uint16_t* m_pToneLUT = nullptr;
    uint16_t* m_pToneCurveEditorLUT = nullptr;
};

// Develops a small copy of the preprocessed picture, all stages in one. The job tells the frame that it is scaled
// to, as that of a preview, and what is shown of it (m_rcTrim).
class FIPERequestZt7StageQuickDis : public FIPERequestOf<FIPERequest::StageQuickDis>, public FinishingLUTs {
public:
    const FPixmapTemplate<FPixelClassFlt32RGB>* m_pInImage = nullptr;
    const FPixmapTemplate<FPixelClass8Mono>* m_pGhostMap = nullptr;  // of the whole preprocessed picture, or null
    FPixmap* m_pOutImage = nullptr;
};

// Stages 1 to 3 on the GPU, which keeps to itself what they hand to each other.
class FIPERequestZt7GPUCombineStageParam : public FIPERequestOf<FIPERequest::GPUCombineStageParam> {
public:
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pPreprocessImage = nullptr;  // used up, as the next one
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pPreprocessedBlue = nullptr;
    const FPixmapTemplate<FPixelClass8Mono>* m_pSatMap = nullptr;
    const FPixmapTemplate<FPixelClass8Mono>* m_pGhostMap = nullptr;  // the DRE map of the second engine
    const FPixmapTemplate<FPixelClass16SMono>* m_pRtnxImage = nullptr;
    FPixmapTemplate<FPixelClass48RGB>* m_pOutImage = nullptr;
    FPixmapTemplate<FPixelClass16SMono>* m_pOutImageRtnx = nullptr;
};
