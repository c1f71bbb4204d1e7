#pragma once

#include <array>
#include <string>

#include "Library/lib_PixelProc2/Src/SRCNN/SRCNN_imageproc.h"

// Luma from 0 to 65535.
using Luma = SRCNNPlane<float>;

// The middle of a photograph, and what surrounds it at half the size.
struct Photograph {
    std::string name;
    Luma whole, halved;
};
// As it is shown, and in values that are proportional to light. Throws std::runtime_error with a sentence when the file
// cannot be read.
std::array<Photograph, 2> ReadPhotograph(const std::string& folder, const std::string& name);

Luma Blur(const Luma& luma, float radius);

enum class Reduction { AreaMean, Lanczos };

// What the upscaler has before its network works, when it enlarges a small copy of a picture.
struct Enlarged {
    Luma luma, original;
    SRCNNMask mask;  // 0 where the network works
};
Enlarged ReduceAndEnlarge(const Luma& original, float factor, Reduction reduction);
