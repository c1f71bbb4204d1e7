#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"

void priProcessZt7ComposeSetup(FIPERequestZt7ComposeSetup&) { RequestNotSupported(); }
void priProcessZt7ComposeStage(FIPERequestZt7ComposeStage&) { RequestNotSupported(); }
