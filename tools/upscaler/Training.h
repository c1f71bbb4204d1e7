#pragma once

#include <vector>

#include "Library/lib_PixelProc2/Src/SRCNN/ResampleOutputBySRCNN.h"

// A pixel from which a network learns, 1 for the largest sample.
struct Lesson {
    float seen[25];  // what lies around it, 5 x 5
    float wanted;
    float weight;  // how much its error counts
};

// The network that makes the smallest error. Starts from one that hands luma on, and gives the same in every run.
// Throws std::runtime_error with a sentence when there are too few lessons to begin.
SRCNN Train(std::vector<Lesson> lessons);
