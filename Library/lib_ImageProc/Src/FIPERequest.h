#pragma once

#include <cstdint>

#include "Library/lib_ImageProc/Src/FAsync.h"
#include "Library/lib_PixelProc2/Src/Parameters/AutoAdjustParams.h"
#include "Library/lib_PixelProc2/Src/Parameters/LensDetails.h"
#include "Library/lib_PixelProc2/Src/Parameters/ProcessingParams.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "interface/EngineInterface.h"

class FCamdata;

// What the pipeline manager posts to the stage executor: one request a stage. The manager fills it whole, posts it, and
// touches it again when its status is no longer busy. Images are borrowed; they lie on locked surfaces.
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

    // Common to all stages.
    FCamdata* m_pCambData = nullptr;
    tagAdjustmentParameters* m_pParameters = nullptr;
    uint32_t m_uiCameraType = 0;
    FPixelProc2::ProcessingParams m_Params;
    unsigned char* m_pScratch = nullptr;  // null when there was no room: steps that need it are left out
    uint64_t m_ullScratchSize = 0;
    ProgressCallback m_pProgress = nullptr;
    float m_fProgressStart = 0;
    float m_fProgressSpan = 0;
    char* m_pGPULogPath = nullptr;
    bool m_bMXD = false;             // composed of several frames
    bool m_bCroppedReadout = false;  // of the second sensor
    bool m_bReducedImageProc = false;
    bool m_bLoupeReq = false;
    bool m_bZoom = false;
    bool m_bBnW = false;
    uint32_t m_uiReduction = 0;
    FUnicodeStr m_usImageSize;
    FUnicodeStr m_usWBName;
    FUnicodeStr m_usColorModeName;
};

template <FIPERequest::EType type>
class FIPERequestOf : public FIPERequest {
public:
    uint32_t Type() const override { return type; }
};

class FIPERequestZt7ComposeSetup : public FIPERequestOf<FIPERequest::ComposeSetup> {
public:
    unsigned char* m_pRawImage = nullptr;
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStageComposeSetupRGB = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pStageComposeSetupBlue = nullptr;
};

class FIPERequestZt7ComposeStage : public FIPERequestOf<FIPERequest::ComposeStage> {
public:
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pSetupRGB = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pSetupBlue = nullptr;
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStageComposeOutImage = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pStageComposeBlue = nullptr;
    FPixmap* m_pStageComposeScaleMap = nullptr;
    FPixmap* m_pStageComposeScaleMapBlue = nullptr;
    FPixmap* m_pStageComposeSelectIdMap = nullptr;
    FPixmapTemplate<FPixelClass8Mono>* m_pSatMapOut = nullptr;
    FPixmapTemplate<FPixelClass8Mono>* m_pGhostMap = nullptr;
    FPixmapTemplate<FPixelClass16SMono>* m_pRtnxMapOut = nullptr;
};

class FIPERequestZt7PreprocessStage : public FIPERequestOf<FIPERequest::PreprocessStage> {
public:
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStagePreOutImage = nullptr;
    FPixmapTemplate<FPixelClass32RGBBBB>* m_pRaw = nullptr;  // one of the two is set: this one unless "LOW"
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pRawLow = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pStagePreOutBlue = nullptr;
    FPixmapTemplate<FPixelClass8Mono>* m_pSatMap = nullptr;
    FPixmapTemplate<FPixelClass8Mono>* m_pGhostMap = nullptr;  // the DRE map of the second engine
    FPixmapTemplate<FPixelClass16SMono>* m_pRtnxMap = nullptr;
};

class FIPERequestZt7Stage1 : public FIPERequestOf<FIPERequest::Stage1> {
public:
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pPreprocessImage = nullptr;
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStage1OutImage = nullptr;
    FPixmapTemplate<FPixelClass16SMono>* m_pRtnxImage = nullptr;
    FPixmapTemplate<FPixelClass8Mono>* m_pGhostMap = nullptr;
};

class FIPERequestZt7Stage2 : public FIPERequestOf<FIPERequest::Stage2> {
public:
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStage1Processed = nullptr;  // a copy, worked on in place
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStage2OutImage = nullptr;
    FPixmapTemplate<FPixelClass8Mono>* m_pDREMap = nullptr;
};

class FIPERequestZt7Stage2B : public FIPERequestOf<FIPERequest::Stage2B> {
public:
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStage2Image = nullptr;
    FPixmapTemplate<FPixelClass16SMono>* m_pStage2ImageL = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pPreprocessedBlue = nullptr;
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pPreprocessed = nullptr;
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStage1Img = nullptr;
    FPixmapTemplate<FPixelClass48RGB>* m_pStage2BOutImage = nullptr;
    FPixmapTemplate<FPixelClass8Mono>* m_pSatMap = nullptr;
    double m_dSharpness = 0;
    double m_dSignalMaximum = 0;                 // out
    FPixelProc2::AutoAdjustParams m_AutoAdjust;  // out
};

class FIPERequestZt7Stage3 : public FIPERequestOf<FIPERequest::Stage3> {
public:
    FPixmapTemplate<FPixelClass48RGB>* m_pStage2BImage = nullptr;
    FPixmapTemplate<FPixelClass16SMono>* m_pStage2ImageL = nullptr;
    FPixmapTemplate<FPixelClass16SMono>* m_pRtnxImage = nullptr;
    FPixmapTemplate<FPixelClass48RGB>* m_pOutImage = nullptr;
    FPixmapTemplate<FPixelClass16SMono>* m_pOutImageRtnx = nullptr;
    FPixmapTemplate<FPixelClass48SRGB>* m_pColorSharpL = nullptr;
    bool m_bStripOutput = false;
    bool m_bLargeOutput = false;
    bool m_bSplitOutput = false;
};

class FIPERequestZt7Stage4 : public FIPERequestOf<FIPERequest::Stage4> {
public:
    FPixmapTemplate<FPixelClass48RGB>* m_pStage3Image = nullptr;
    FPixmapTemplate<FPixelClass16SMono>* m_pStage3ImageRtnx = nullptr;
    uint16_t* m_pToneLUT = nullptr;             // 3 x 65,536
    uint16_t* m_pToneCurveEditorLUT = nullptr;  // 3 x 65,536
    int32_t* m_pRtnxLUT = nullptr;              // 65,536
    uint16_t* m_pGammaLUT = nullptr;
    uint16_t* m_pUngammaLUT = nullptr;
    FPixmap* m_pOutImage = nullptr;
    uint32_t m_uiFirstRow = 0;  // of this strip in the whole output
    uint32_t m_uiLastRow = 0;
    FSize m_szOutput;  // of the whole output
    FRect m_rcImage;
    bool m_bStripOutput = false;
    bool m_bLargeOutput = false;
    bool m_bSplitOutput = false;
};

class FIPERequestGenerateToneLUT : public FIPERequestOf<FIPERequest::GenerateToneLUT> {
public:
    uint16_t* m_pToneLUT = nullptr;
    uint16_t* m_pToneCurveEditorLUT = nullptr;
};

class FIPERequestZt7StageQuickDis : public FIPERequestOf<FIPERequest::StageQuickDis> {
public:
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pInImage = nullptr;
    FPixmap* m_pOutImage = nullptr;
};

class FIPERequestZt7StageAutoParam : public FIPERequestOf<FIPERequest::StageAutoParam> {
public:
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pPreprocessImage = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pPreprocessedBlue = nullptr;
};

class FIPERequestZt7GPUCombineStageParam : public FIPERequestOf<FIPERequest::GPUCombineStageParam> {
public:
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pPreprocessImage = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pPreprocessedBlue = nullptr;
    FPixmapTemplate<FPixelClass48RGB>* m_pOutImage = nullptr;
    FPixmapTemplate<FPixelClass16SMono>* m_pOutImageRtnx = nullptr;
};
