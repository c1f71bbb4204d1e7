#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"

void priProcessZt7Stage4(FIPERequestZt7Stage4&) { RequestNotSupported(); }
