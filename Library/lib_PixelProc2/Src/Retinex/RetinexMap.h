#pragma once

#include <atomic>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

namespace FPixelProc2 {

struct RetinexCapture {
    double m_dExposureTime = 1;  // seconds
    double m_dFNumber = 1;
    int m_iISO = 100;
    double m_dDivisor = 0;  // of composed pictures, which have no ISO of their own; else 0
};

// What each pixel lacks in light, or has too much, against the same picture with evenly bright surroundings: in 1/1024
// of a natural logarithm, positive in the dark. The table of gains is read by it. Both maps have one size. Work memory
// is lent or, where that is too short, taken from the heap.
//
// Answers the strength that suits the capture, with one decimal; 0 after a cancel, which leaves the map unfinished.
double GenerateRetinexLogGain(const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                              const FPixmapTemplate<FPixelClass16SMono>& map, const RetinexCapture& capture,
                              MEM_INFO& memory, const std::atomic<bool>* cancel);

}  // namespace FPixelProc2
