#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"

void priProcessZt7GPUCombineStage(FIPERequestZt7GPUCombineStageParam&) { RequestNotSupported(); }
