#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// What the super-resolution upscaler (ResampleOutputBySRCNN.h) needs of image processing. It alone uses these.
//
// Pictures of luma and chroma hold luma, the red and the blue difference in the places of red, green and blue; the
// differences are counted from the middle of 0 to `max`.

template <class T>
struct SRCNNPlane {
    int cols, rows;
    std::vector<T> values;

    SRCNNPlane(int columns, int lines) : cols(columns), rows(lines), values(static_cast<size_t>(columns) * lines) {}
    T* operator[](int row) { return &values[static_cast<size_t>(row) * cols]; }
    const T* operator[](int row) const { return &values[static_cast<size_t>(row) * cols]; }
};

// Both work in place.
void SRCNN_cvtRGB2YCbCr(const FPixmapTemplate<FPixelClass48RGB>& image, int max);
void SRCNN_cvtYCbCr2RGB(const FPixmapTemplate<FPixelClass48RGB>& image, int max);

// Smooths luma along edges that run straight on, so that enlarging shows no steps there. Corners and spots stay. What
// happens to a pixel depends on those up to 4 away.
void SRCNN_preprecessing(const FPixmapTemplate<FPixelClass48RGB>& image, int max);

// The four samples that make a sample of the enlarged row or column.
struct BicubicTaps {
    int index[4];
    float weight[4];
};
// For `count` samples from `first` on. `step` is their distance in samples of the source, which has `sourceCount`.
std::vector<BicubicTaps> SRCNN_indexWeightBicubic(int first, int count, float step, int sourceCount);
// Fills `target`, a row for each of `rows`, a column for each of `columns`.
void SRCNN_resizeBicubic(const FPixmapTemplate<FPixelClass48RGB>& source, std::span<const BicubicTaps> columns,
                         std::span<const BicubicTaps> rows, int max, const FPixmapTemplate<FPixelClass48RGB>& target);

// Masks are 0 at edges and 255 in flat areas; a plane's outermost pixels are never edges.
using SRCNNMask = SRCNNPlane<uint8_t>;
SRCNNMask SRCNN_edgeSobel(const SRCNNPlane<float>& image, int threshold);
// Widens edges, as a window of `size` pixels that slides over them does: by a pixel for 3, by two for 5.
void SRCNN_erosion(SRCNNMask& mask, int size);
void SRCNN_dilation(SRCNNMask& mask, int size);  // narrows them as much
