#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"

void priProcessZt7PreprocessStage(FIPERequestZt7PreprocessStage&) { RequestNotSupported(); }
