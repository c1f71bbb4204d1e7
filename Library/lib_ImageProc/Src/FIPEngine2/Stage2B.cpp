#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"

void priProcessZt7Stage2B(FIPERequestZt7Stage2B&) { RequestNotSupported(); }
