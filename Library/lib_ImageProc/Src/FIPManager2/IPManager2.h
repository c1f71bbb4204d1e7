#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/FIIPEngine2.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_ImageProc/Src/FIPManager2/PictureStore.h"
#include "Library/lib_ImageProc/Src/FIPManager2/PreliminaryFiles.h"
#include "Library/lib_ImageProc/Src/FIPManager2/StageRule.h"
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/PickedPoint.h"
#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Threading/Src/FSyncObject.h"

// Guards the large work memory that stages 2 and 2B share. Taken with time-out 0, after the output's own lock.
extern FMutex gPermanentMemoryMutex;

// The development pipeline: a state machine whose states start a stage on the executor or wait for it. One request at a
// time, on the caller's thread. Its pictures lie in the store, where the next request finds them.
//
// Whatever way a request ends, the stage in flight has ended before it, all locks are given back, and the store has let
// go of all pictures. A handler that cannot go on throws StageFailure.
class IPManager2 : public FIPManager {
public:
    IPManager2();
    ~IPManager2() override;
    bool IsBusy() override { return m_pCurrentRequest != nullptr; }
    void Idle() override;
    void Request(FIPManagerRequest* request) override;

private:
    // StateMachine.cpp: one pass runs handlers as long as each moves the state on.
    void priHandleRequest(FIPManagerRequest* request);
    void priHandleProcessRequest(FIPManagerRequest* request);
    void priProcessIdle();
    void RunState();
    void EndRequest();       // after the final status
    void EndStageRequest();  // cancels the stage in flight, waits for the worker, deletes the request
    void priCleanup();

    // StageFrame.cpp: what all stages have in common.
    bool CallProgress(int percent);  // true: stop
    // Reports progress; false when the request has been cancelled.
    bool StartStage(uint32_t percent);
    // Tries the locks of a stage's outputs; false leaves the state, and the next pass tries again.
    bool LockOutputs(std::initializer_list<EImage> outputs, bool permanentMemory, const char* waitingText);
    void PostStage(std::unique_ptr<FIPERequest> request);
    void GatherCapture();
    FrameStatistics GetFrames();
    // Polls the stage in flight. True once it is complete; otherwise it still runs, or the request has got its end.
    bool StageEnded(uint32_t endPercent);
    // Takes a complete stage over.
    void FinishStage(uint32_t nextState, const char* name);
    void MoveInputsOff(uint32_t nextState);          // those that no later stage reads
    uint32_t ScaledPercent(uint32_t percent) const;  // over all parts of the output

    // Setup.cpp, and Restart.cpp for what of earlier requests is still good.
    void TakeRequest();  // its settings, its surfaces, and what is found there
    void priSetup();
    void GetGPUInformation();
    bool IsComposed() const;
    std::vector<EImage> GetNeeded(uint32_t state) const;
    bool AreFound(std::span<const EImage> images) const;
    uint32_t PreprocessAgain() const;
    uint32_t LatestAllowed() const;
    uint32_t LatestStart() const;
    uint32_t StartOfCompose();
    uint32_t ChooseRestart();
    void TidyUp(uint32_t state);

    // Inputs.cpp: what the stages work on.
    static EImage PreprocessedOf(EImage input);           // what it is cut out of; any other picture itself
    EImage InputOf(EImage input) const;                   // what takes its place when the whole picture is developed
    bool PlaceInputs(const std::vector<EImage>& inputs);  // false when one is gone or there is no room
    bool MakeInput(EImage input);
    template <class Pixel>
    void FillInput(EImage input);
    void CreateQuickDisplayImage();
    // The first part of a picture that is in place, until the stage has ended; else null.
    template <class Pixel>
    FPixmapTemplate<Pixel>* FirstPartOf(EImage image, const FSize& size) {
        const FPixmapTemplate<Pixel>* map = m_Pictures.MapOf<Pixel>(image);
        if (!map) return nullptr;
        auto view = std::make_unique<FPixmapTemplate<Pixel>>(PartOf(*map, Whole(size)));
        FPixmapTemplate<Pixel>* part = view.get();
        m_aViews.push_back(std::move(view));
        return part;
    }

    // Stages/, a file each: a start handler posts one request, its wait handler takes the results over.
    bool HasToBin() const;  // the preprocessed pictures are new, and high ISO makes them smaller
    void SetWholeFrames();  // gives them the size of the raw frame, which they have before that
    void KeepPreprocessed();
    void TakePreprocessed();
    void TakeComposed(const ComposedCapture& capture);
    bool MeasuresFirst() const;  // the whole picture for automatic values, before it is developed
    void TakeMeasured(const AutoAdjustValues& values);
    const FPixmapTemplate<FPixelClass48RGB>& RestoreFinished();
    PictureOffset GetPlaceOf(const FPoint& point) const;
    FColorFloat MeasureColorAt(const FPoint& point);
    bool PlaceStage2BImages();
    void PlaceStage3Outputs();
    uint32_t StateAfterStage3() const;
    void LendTables(FinishingLUTs& tables) const;
    void Package(EImage image);
    void priStageComposeSetup();
    void priWaitStageComposeSetup();
    void priStageCompose();
    void priReturnToCompose();
    void ReadComposition();
    void priWaitStageCompose();
    void priStagePreprocessZt7();
    void priWaitStagePreprocessZt7();
    void priStage1Process();
    void priWaitStage1Process();
    void priStage2ProcessZt6();
    void priWaitStage2Process();
    void priStage2BProcessZt6();
    void priWaitStage2BProcess();
    void priStage3ProcessZt7();
    void priWaitStage3Process();
    void priMakeToneLUT();
    void priWaitMakeToneLUT();
    void priMakeRetinexLUT();
    void priMakeGammaLUT();
    void priStage4ProcessZt6();
    void priWaitStage4Process();
    void priPackageFinal();
    void priPackageFinal2();
    void priCompleteAutoAdjust();
    void priCompleteGrayBalance();
    void priCompleteDefringeHue();
    void priStageQuickDis_setup();
    void priStageQuickDisPreprocessZt7();
    void priWaitStageQuickDisPreprocessZt7();
    void priStageAutoProcessZt7();
    void priWaitStageAutoProcessZt7();
    void priStageGPUCombineProcess();
    void priWaitStageGPUCombineProcess();

    FHiResTimer m_RequestTimer;
    FIPManagerRequest* m_pCurrentRequest = nullptr;
    FIIPEngine2* m_pIPEngine;
    std::unique_ptr<FIPERequest> m_pIPEngineReq;  // in flight
    uint32_t m_uiState = STATE_IDLE;

    DevelopJob m_Job;
    bool m_bCaptureGathered = false;  // m_Job.m_Capture is good; the first stage asks for it
    std::unique_ptr<FCamdata> m_pCambData;
    PictureStore m_Pictures;
    PreliminaryFiles m_Files;
    std::vector<FMutexHolder> m_aLocks;  // of the stage in flight: output images, then the permanent memory
    std::vector<EImage> m_aInputs;       // what it reads
    bool m_bStagePrepared = false;       // its images are placed; only locks are missing

    // Views that the stage in flight reads; their pixels lie on surfaces.
    std::vector<std::unique_ptr<FPixmap>> m_aViews;
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pPreProcPixmap = nullptr;
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pStage1Pixmap = nullptr;

    // Of the frames of a composition, for a sensor gain.
    struct {
        float m_fGain = 0;
        std::vector<double> m_aHigh, m_aLow;
    } m_FrameWeights;
    bool m_bGPUProcessing = false;
    std::string m_sGPULogPath;
    float m_fLastProgress = 0;
};
