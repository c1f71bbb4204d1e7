/*
 * Brings the device's picture into work memory, has the processor compute the map inside the
 * window, and then fills the rest of the map from the window's edge.
 */
#include "Library/lib_OpenCLApp/Src/Earlier/GPURetinexMap.h"

#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"

void CreateRetinxMap(const GPUStage& stage, const GPUBuffer& image, const FRect& window,
                     const FPixelProc2::RetinexCapture& capture, MEM_INFO& memory,
                     const FPixmapTemplate<FPixelClass16SMono>& map) {
    Scratch scratch(memory);
    const auto picture = scratch.CarveMap<FPixelClassFlt32RGB>(map.GetCols(), map.GetRows(),
                                                               "CreateRetinxMap(): the work memory is too small\n");
    stage.Download(image, picture);
    FPixelProc2::GenerateRetinexLogGain(PartOf(picture, window), PartOf(map, window), capture, memory, nullptr);
    // Comes last, since it repeats values that the line above has just written.
    RepeatEdge(map, window);
}
