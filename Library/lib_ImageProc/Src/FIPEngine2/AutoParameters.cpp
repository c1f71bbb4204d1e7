#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"

void priProcessZt7AutoMode(FIPERequestZt7StageAutoParam&) { RequestNotSupported(); }
