#pragma once

#include <functional>
#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

// Six levels of the 5/3 wavelet, and back. Each level is a plane in quarters: at the top left a picture of half the
// size, which the next level splits further, in the other three what it lacks. The sides of the first one are multiples
// of 64.
using WaveletLevels = std::vector<FPixmapTemplate<FPixelClassFlt32Mono>>;
constexpr int kWaveletLevels = 6;
// Odd samples become what they differ from this part of their neighbours' sum, even ones get that part of theirs. The
// norm makes the small picture's values larger, along each direction.
constexpr float kWaveletPredict = 0.5f, kWaveletUpdate = 0.25f, kWaveletNorm = 1.4142135f;

// Carves the planes, 5.4 bytes for each pixel.
WaveletLevels CarveWaveletLevels(int cols, int rows, Scratch& scratch, const char* log);

// The picture comes and goes row by row, so that a caller can convert it on the way. Rows are asked for on many
// threads, some of them twice; each is delivered once, in ascending order within a band.
using ReadWaveletRow = std::function<void(int y, float* row)>;
using TakeWaveletRow = std::function<void(int y, const float* row)>;
// Changes a run of what a level lacks as soon as it is known, from level 0 (the finest) on.
using ChangeWaveletDetails = std::function<void(int level, float* details, int count)>;

void Do_DWT_forward(const ReadWaveletRow& read, const ChangeWaveletDetails& change, const WaveletLevels& levels);
void Do_DWT_backward(const WaveletLevels& levels, const TakeWaveletRow& take);
