#pragma once

#include "Library/lib_OpenCLApp/Src/GPUStage.h"
#include "Library/lib_PixelProc2/Src/Retinex/RetinexMap.h"

// The retinex map of a picture that lies on the device, with three floats a pixel and the map's size. It is made on the
// processor, from the window alone; around that the map repeats its edge. No stage needs it.
void CreateRetinxMap(const GPUStage& stage, const GPUBuffer& image, const FRect& window,
                     const FPixelProc2::RetinexCapture& capture, MEM_INFO& memory,
                     const FPixmapTemplate<FPixelClass16SMono>& map);
