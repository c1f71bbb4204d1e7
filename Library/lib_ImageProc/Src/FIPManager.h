#pragma once

#include <cstdint>

#include "Library/lib_ImageProc/Src/FAsync.h"
#include "Library/lib_ImageProc/Src/stSurfacePointer.h"
#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"
#include "Library/lib_Util/Src/FRect.h"
#include "interface/EngineInterface.h"

class FICacheObject;
class FIPManager;
struct ComposedCapture;

constexpr bool IsPreviewMode(uint32_t mode) { return mode == MODE_PREVIEW || mode == MODE_PREVIEW_11; }
constexpr bool IsLoupeMode(uint32_t mode) { return mode == MODE_LOUPE || mode == MODE_LOUPE_3; }
constexpr bool IsOutputMode(uint32_t mode) { return mode >= MODE_OUTPUT_8 && mode <= MODE_OUTPUT_16_7; }
// Of a picture that stands on its side the request tells the crop as it is seen. In other modes it is told as the
// sensor lies.
constexpr bool TurnsCrop(uint32_t mode) {
    return IsOutputMode(mode) || mode == MODE_NEXT_STRIP || mode == MODE_DEVELOP || mode == MODE_DEVELOP_12;
}
constexpr bool Is16BitMode(uint32_t mode) { return mode == MODE_OUTPUT_16 || mode == MODE_OUTPUT_16_7; }

// The earliest stage that a change touches.
enum ERestartClass : uint32_t {
    RESTART_ALL = 1,
    RESTART_BY_LABELS = 2,  // the labels decide, but stage 3 runs in any case
    RESTART_STAGE1 = 3,
    RESTART_STAGE2 = 4,
    RESTART_STAGE2B = 5,
    RESTART_STAGE3 = 6,
    RESTART_TONE = 7,
    RESTART_NOTHING = 8,  // only the output is packaged again
};

// Why a request failed.
enum EError : uint32_t {
    ERROR_NONE = 0,
    ERROR_BUSY = 1,
    ERROR_GEOMETRY = 2,  // also a missing GPU record
    ERROR_CALIBRATION = 3,
    ERROR_REQUEST_TYPE = 4,
    ERROR_FILE_IO = 5,
    ERROR_NO_IMAGE = 6,
    ERROR_STAGE = 11,  // a stage could not do its work
    ERROR_MEMORY = 13,
    ERROR_EXCEPTION = 14,
    ERROR_NO_QUICK_DISPLAY = 17,
    ERROR_GPU_PROGRAM = 18,  // missing
    ERROR_GPU = 19,
    ERROR_READ_PRELIMINARY = 20,
    ERROR_WRITE_PRELIMINARY = 21,
};

// One application request, from an entry point to a pipeline manager. It lives on the entry's stack; everything it
// points to is borrowed for the call.
class FIPManagerRequest {
public:
    enum Type : uint32_t { Nothing = 0, Develop = 1, AutoAdjust = 2, GrayBalance = 3, Defringe = 4, Compose = 5 };

    const SensorProfile* m_pProfile = nullptr;
    unsigned char* m_pRawImage = nullptr;
    stSurfacePointer* m_apWorkSurfaces[6] = {};
    stSurfacePointer* m_apExtraSurfaces[6] = {};
    unsigned char* m_pOutput = nullptr;
    tagAdjustmentParameters* m_pParameterSet = nullptr;  // the window's merged settings; results go there too
    ComposedCapture* m_pComposition = nullptr;           // the window's
    tagAdjustmentParameters m_Result;                    // measured values for the caller's record
    bool m_bMeasured = false;                            // m_Result holds some
    uint16_t m_usComposeTotal = 0;
    uint16_t m_usComposeNumber = 0;  // the last frame when both are equal
    double m_dComposeValue = 0;      // the longest frame's "CaptureShutter"
    bool m_bBnW = false;
    uint32_t m_uiKind = 0;  // EMode
    uint32_t m_uiType = Nothing;
    FAsync m_Status;
    ProgressCallback m_pProgress = nullptr;
    int32_t m_iProgressBase = 0;  // percent of the caller's bar already used
    float m_fPickedY = 0;         // -1 for none
    float m_fPickedX = 0;
    FPoint m_ptGrayBalance;
    FPoint m_ptDefringe;
    FSize m_szOutput;
    FRect m_rcImage;  // the part to develop, in output pixels
    uint32_t m_uiFirstStageClass = 1;
    FIPManager* m_pManager = nullptr;
    uint32_t m_uiStripIndex = 0;
    uint32_t m_uiStripCount = 1;
    uint32_t m_uiStripRows = 1500;
    uint64_t m_ullOutputBufferSize = 0;  // bytes; 0 when unknown
    uint32_t m_uiOutputBitDepth = 8;
    FRect m_rcCrop;
    bool m_bAllComposed = false;    // out: the series has become one picture
    bool m_bComposeNeeded = false;  // out: a composition must run first
};

// Develops one request at a time, on the thread that calls it: Request, then Idle until the request's status is no
// longer busy.
class FIPManager {
public:
    virtual ~FIPManager() = default;
    virtual bool IsBusy() = 0;
    virtual void Idle() = 0;
    virtual void Request(FIPManagerRequest* request) = 0;

    static FIPManager* Create();
    static void Destroy(FIPManager*& manager);  // leaves a pool alone
    // The one pool of this library: it makes managers on demand and queues what they cannot take.
    static FIPManager* CreatePool();
    static void SetPoolMaxSize(uint32_t size);  // 0 ends the pool and its managers
};
