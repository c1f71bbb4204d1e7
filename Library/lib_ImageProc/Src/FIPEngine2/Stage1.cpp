#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"

void priProcessZt7Stage1(FIPERequestZt7Stage1&) { RequestNotSupported(); }
