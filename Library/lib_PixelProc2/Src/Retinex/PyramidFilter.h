#pragma once

#include <memory>
#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

using RetinexPlane = FPixmapTemplate<FPixelClass16SMono>;

// Planes from lent memory or, where that is too short, from the heap. They go when this does.
class RetinexPlanes {
public:
    explicit RetinexPlanes(MEM_INFO& memory) : m_Scratch(memory) {}
    RetinexPlane Make(int cols, int rows);

private:
    Scratch m_Scratch;
    std::vector<std::unique_ptr<FPixelClass16SMono[]>> m_apOwn;
};

// Of a small version of the plane.
struct PlaneRange {
    int m_iMinimum = 0;
    int m_iMaximum = 0;
    int m_iMean = 0;
};

// Smooths a plane over very wide areas, most of all at its finest details. `out` has the size of `in` and may be the
// same. With fewer than 2 x 2 samples it stays as it is.
PlaneRange PyramidFilter(const RetinexPlane& in, const RetinexPlane& out, MEM_INFO& memory);
// Smooths each quarter of a plane for itself, all at the same time. No stage needs it. At least 4 x 4 samples.
PlaneRange ThreadedPyramidFilter(const RetinexPlane& in, const RetinexPlane& out, const MEM_INFO& memory);

// The mean of a plane, cut off to a whole number.
int ImageMean(const RetinexPlane& plane);
// And its smallest and largest sample.
int ImageMean(const RetinexPlane& plane, int& minimum, int& maximum);
