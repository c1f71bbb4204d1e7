#pragma once

#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"

// The work of the executor, a function for each request type. It names the steps on the picture, which read the job.
// Failures are thrown; when the request is cancelled it may return early, with its outputs half done.

void priProcessZt7ComposeSetup(FIPERequestZt7ComposeSetup& request);
void priProcessZt7ComposeStage(FIPERequestZt7ComposeStage& request);
void priProcessZt7PreprocessStage(FIPERequestZt7PreprocessStage& request);
void priProcessZt7Stage1(FIPERequestZt7Stage1& request);
void priProcessZt7Stage2(FIPERequestZt7Stage2& request);
void priProcessZt7Stage2B(FIPERequestZt7Stage2B& request);
void priProcessZt7Stage3(FIPERequestZt7Stage3& request);
void priProcessZt7Stage4(FIPERequestZt7Stage4& request);
void priProcessGenerateToneLUT(FIPERequestGenerateToneLUT& request);
void priProcessZt7StageQuickDis(FIPERequestZt7StageQuickDis& request);
void priProcessZt7AutoMode(FIPERequestZt7StageAutoParam& request);
void priProcessZt7GPUCombineStage(FIPERequestZt7GPUCombineStageParam& request);

[[noreturn]] inline void RequestNotSupported() {
    throw StageFailure{ERROR_REQUEST_TYPE, "FIPEngine2: Request not supported."};
}
