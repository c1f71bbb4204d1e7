#pragma once

#include <cstddef>
#include <optional>
#include <vector>

// For the other corrections of this folder, which no stage needs.

namespace FPixelProc2 {

// Its columns lie one after another.
struct Matrix {
    int rows, cols;
    std::vector<double> values = std::vector<double>(static_cast<size_t>(rows) * static_cast<size_t>(cols));

    double* Column(int col) { return values.data() + static_cast<size_t>(col) * static_cast<size_t>(rows); }
    const double* Column(int col) const { return const_cast<Matrix*>(this)->Column(col); }
    double& At(int row, int col) { return Column(col)[row]; }
};

// A matrix is u times the singular values, none negative and the largest first, times v transposed.
struct SingularValues {
    Matrix u;
    std::vector<double> s;
    Matrix v;
};

// For matrices with no fewer rows than columns; nothing if it doesn't converge, or if a value is no number or immense.
std::optional<SingularValues> svd_truncated_u(Matrix matrix);

// It has the rows of the matrix for columns. Singular values up to 0.0001 count as 0.
std::optional<Matrix> CalculatePseudoInv(Matrix matrix);

}  // namespace FPixelProc2
