#pragma once

// Sums and rotations of vectors, as the level-1 routines of BLAS do them. A vector is `n` numbers of which each lies
// `step` behind the one before it; with a negative step the last one comes first in memory. Without numbers nothing
// happens and sums are 0.

namespace FPixelProc2 {

void daxpy(int n, double factor, const double* x, int stepX, double* y, int stepY);  // y += factor * x
double ddot(int n, const double* x, int stepX, const double* y, int stepY);
double dnrm2(int n, const double* x, int step);  // the length; 0 unless the step is above 0
void dscal(int n, double factor, double* x, int step);
void dswap(int n, double* x, int stepX, double* y, int stepY);
// x becomes c * x + s * y, y becomes c * y - s * x.
void drot(int n, double* x, int stepX, double* y, int stepY, double c, double s);
// Finds c and s that turn (a, b) into (r, 0). `a` becomes r, and `b` the one number from which both can be told.
void drotg(double& a, double& b, double& c, double& s);

constexpr double r8_sign(double x) { return x < 0 ? -1 : 1; }

}  // namespace FPixelProc2
