#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"

void priProcessZt7StageQuickDis(FIPERequestZt7StageQuickDis&) { RequestNotSupported(); }
