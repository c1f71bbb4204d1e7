#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/LCEData.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Six levels of the 5/3 wavelet, in place, and back. Each level splits the top left part of the one before into
// quarters: the smaller picture at the top left, what is lost in it in the other three. Sides should be multiples of
// 64; columns and rows beyond an even number stay as they are.
//
// The coefficients and the work memory come from the settings; one number for each sample must be free, else
// FExceptionPixelProc2 is thrown and the plane is left alone.
void Do_DWT_forward(FPixmapTemplate<FPixelClassFlt32Mono>* plane, LCEData* settings);
void Do_DWT_backward(FPixmapTemplate<FPixelClassFlt32Mono>* plane, LCEData* settings);
