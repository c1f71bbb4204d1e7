#pragma once

#include <functional>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Stage3Settings.h"

// Writes a part of the sharpened picture into a map of that part's size. Where the part reaches beyond the picture, its
// edge is repeated.
using WriteSharpPart = std::function<void(const FRect& part, const FPixmapTemplate<FPixelClass48RGB>& target)>;

// The end of stage 3, on the processor and behind a GPU: brings the sharpened picture and the retinex map, which has
// half its size, to the output's size, place and orientation, and puts grain into black-and-white pictures. One part of
// the picture is asked for.
void CutToOutput(const WriteSharpPart& writePart, const FPixmapTemplate<FPixelClass16SMono>& retinex,
                 const FPixmapTemplate<FPixelClass48RGB>& output,
                 const FPixmapTemplate<FPixelClass16SMono>& outputRetinex, const DevelopJob& job,
                 const Zt7Stage3ProcParams& params);
