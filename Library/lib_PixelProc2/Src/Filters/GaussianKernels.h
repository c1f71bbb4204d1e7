#pragma once

#include <memory>

// Kernels have trunc(2 x radius + 1) taps on a side and add up to 1; those of two dimensions lie row by row.
namespace FPixelProc2 {

std::unique_ptr<float[]> CreateGaussianKernel(float radius, float deviation);
std::unique_ptr<float[]> CreateGaussianKernel2D(float radiusX, float deviationX, float radiusY, float deviationY);
// Makes a kernel that blurs one that sharpens: what it takes away is added `amount` times.
void CreateUnsharpMask2D(float* kernel, float radiusX, float radiusY, float amount);

}  // namespace FPixelProc2
