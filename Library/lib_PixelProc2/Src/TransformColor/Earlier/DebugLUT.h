#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"
#include "Library/lib_PixelProc2/Src/ToneLUT/ToneCurveEditor.h"

// Write a tone table to a text file, for developers: a line "index,value" for each entry. 1 when the file cannot be
// written, 0 otherwise. Of three channels they write the first.
int debugLUT(const FPixelProc2::FLUTTemplate<unsigned short, FColorUInt16>& table, const char* path);
int debugLUT(const FPixelProc2::FCLUTTemplate<unsigned short, FColorUInt16>& table, const char* path);
// Of a curve the lines are "x,y", with such a line above.
int debugLUT(std::span<const ToneCurveEditor::Point> curve, const char* path);
