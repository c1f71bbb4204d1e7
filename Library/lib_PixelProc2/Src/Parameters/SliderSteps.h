#pragma once

#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

// The step that an amount of 0 to 1 stands for: 0 to 4, or 0 to 6 for the residual.
inline int NoiseStep(double amount) { return static_cast<int>(4 * Limit(amount, 0.0, 1.0)); }
inline int ResidualStep(double amount) { return static_cast<int>(6 * Limit(amount, 0.0, 1.0) + 0.1); }
