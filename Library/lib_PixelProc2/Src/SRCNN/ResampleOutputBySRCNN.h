#pragma once

#include "Library/lib_PixelProc2/Src/SRCNN/SRCNN_imageproc.h"

// Enlarges pictures by a bicubic filter and a small neural network, which works on luma at strong edges. It serves
// callers that want super-resolution; outputs larger than the sensor are made by ResizeImage.

namespace FPixelProc2 {

// Fills `strip` with rows of the enlarged picture, from `firstRow` on. Its columns tell by how much the picture grows.
// In the first and last three rows the network doesn't work: let strips overlap. Samples go up to 65535 for a 48RGB
// output, otherwise to 255.
void ResampleOutputBySRCNN(const FPixmapTemplate<FPixelClass48RGB>& strip,
                           const FPixmapTemplate<FPixelClass48RGB>& source, int firstRow, FPixmap::Type outType);

}  // namespace FPixelProc2

// Three layers: 3 x 3 pixels make 16 maps, these make 8, and 3 x 3 pixels of those make luma. Negative values become 0
// between the layers. Biases are parts of the largest sample.
struct SRCNN {
    float bias1[16], weights1[16][9];
    float bias2[8], weights2[8][16];
    float bias3, weights3[8][9];
};
// The network for an enlargement: 0 below 1.08, then one for each further eighth up to 24.
int SRCNN_modelFor(float factor);
const SRCNN& SRCNN_loadmodel(int model);
// Where the networks work.
SRCNNMask FindStrongEdges(const SRCNNPlane<float>& luma, int threshold);
// Refines luma where its gradient reaches the threshold, all but the plane's outermost three pixels.
void SRCNN_subimage(const SRCNN& net, SRCNNPlane<float>& luma, int max, int threshold);
