#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"

void priProcessZt7Stage2(FIPERequestZt7Stage2&) { RequestNotSupported(); }
