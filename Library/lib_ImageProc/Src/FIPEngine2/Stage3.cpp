#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"

void priProcessZt7Stage3(FIPERequestZt7Stage3&) { RequestNotSupported(); }
