#pragma once

#include <optional>
#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// For the other corrections of this folder, which no stage needs.

// Its columns lie one after another.
struct Matrix {
    int rows, cols;
    std::vector<double> values = std::vector<double>(static_cast<size_t>(rows) * static_cast<size_t>(cols));

    double* Column(int col) { return values.data() + static_cast<size_t>(col) * static_cast<size_t>(rows); }
    double& At(int row, int col) { return Column(col)[row]; }
};

// A matrix is u times the singular values, none negative and the largest first, times v transposed.
struct SingularValues {
    Matrix u;
    std::vector<double> s;
    Matrix v;
};

// For matrices with no fewer rows than columns; nothing if it doesn't converge.
std::optional<SingularValues> svd_truncated_u(Matrix matrix);

// Its rows are the columns of the matrix, and the other way round. Singular values up to 0.0001 count as 0. False if
// there is none; then nothing is written.
bool CalculatePseudoInv(FPixmapTemplate<FPixelClassFlt32Mono>& inverse,
                        const FPixmapTemplate<FPixelClassFlt32Mono>& matrix);
