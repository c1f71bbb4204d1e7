/*
 * Samples the bell curve exp(-d x d / (2 x deviation x deviation)) at steps of 1, starting at
 * -radius, and divides by the sum. A blur kernel made this way can then be turned into a
 * sharpening one in place.
 */
#include "Library/lib_PixelProc2/Src/Filters/GaussianKernels.h"

#include <cmath>

namespace FPixelProc2 {
namespace {

// A radius of 2.5 gives 6 taps, at the distances -2.5, -1.5 and so on up to 2.5.
int TapCount(float radius) { return static_cast<int>(2 * radius + 1); }

void Normalise(float* taps, int count, double sum) {
    // Weights that have all underflowed to 0 stay 0 instead of becoming 0 / 0.
    if (sum <= 0) return;
    for (int i = 0; i < count; ++i) taps[i] = static_cast<float>(taps[i] / sum);
}

}  // namespace

std::unique_ptr<float[]> CreateGaussianKernel(float radius, float deviation) {
    int count = TapCount(radius);
    auto taps = std::make_unique<float[]>(count);
    double sum = 0;
    for (int i = 0; i < count; ++i) {
        float distance = static_cast<float>(i) - radius;
        taps[i] = std::exp(distance * distance * -0.5f / (deviation * deviation));
        sum += taps[i];
    }
    Normalise(taps.get(), count, sum);
    return taps;
}

std::unique_ptr<float[]> CreateGaussianKernel2D(float radiusX, float deviationX, float radiusY, float deviationY) {
    int cols = TapCount(radiusX), rows = TapCount(radiusY);
    auto taps = std::make_unique<float[]>(static_cast<size_t>(cols) * static_cast<size_t>(rows));
    auto weight = [](int i, float radius, double deviation) {
        float distance = static_cast<float>(i) - radius;
        return std::exp(distance * distance * -0.5 / (deviation * deviation));
    };
    double sum = 0;
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) {
            float& tap = taps[y * cols + x];
            tap = static_cast<float>(weight(x, radiusX, deviationX) * weight(y, radiusY, deviationY));
            sum += tap;
        }
    Normalise(taps.get(), cols * rows, sum);
    return taps;
}

void CreateUnsharpMask2D(float* kernel, float radiusX, float radiusY, float amount) {
    int cols = TapCount(radiusX), rows = TapCount(radiusY);
    for (int i = 0; i < cols * rows; ++i) kernel[i] *= -amount;
    // Keeps the sum at 1: for amount 0.5 the taps now add up to -0.5, and 1.5 is added. With radii
    // of 1 the index is 3 x 1 + 1 = 4, the middle of 9.
    kernel[static_cast<int>(static_cast<float>(cols) * radiusY + radiusX)] += amount + 1;
}

}  // namespace FPixelProc2
