#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"

// Write a tone table to a text file, for developers: a line "index,value" for each entry. 1 when the file cannot be
// written, 0 otherwise. Of three channels they write the first.
int debugLUT(const FPixelProc2::FLUTTemplate<unsigned short, FColorUInt16>& table, const char* path);
int debugLUT(const FPixelProc2::FCLUTTemplate<unsigned short, FColorUInt16>& table, const char* path);
