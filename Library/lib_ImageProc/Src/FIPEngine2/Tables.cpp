#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"

void priProcessGenerateToneLUT(FIPERequestGenerateToneLUT&) { RequestNotSupported(); }
