/*
 * Checks the singular value decomposition and the pseudo-inverse by their defining properties
 * instead of stored results. The factors have to be orthonormal and multiply to the original
 * matrix, and the inverse has to undo it. Random matrices are mixed with ones that lack full rank,
 * where a plain inverse does not exist.
 */
#include "Library/lib_PixelProc2/Src/ColRowOffsetCorrection/PseudoInverse.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numeric>

#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

// Column i of a matrix times column k of another.
double Product(Matrix& a, int i, Matrix& b, int k) {
    // Columns lie in one piece, so a pointer and the row count suffice. Both matrices need the
    // same number of rows.
    return std::inner_product(a.Column(i), a.Column(i) + a.rows, b.Column(k), 0.0);
}

TEST(PseudoInverse, SingularValuesMakeTheMatrix) {
    Noise noise(-5, 5);
    for (const auto& [rows, cols, kind] : std::vector<std::array<int, 3>>{{1, 1, 0},
                                                                          {2, 1, 0},
                                                                          {2, 2, 0},
                                                                          {3, 3, 0},
                                                                          {961, 6, 0},
                                                                          {8, 8, 0},
                                                                          {5, 3, 1},
                                                                          {6, 6, 1},
                                                                          {5, 4, 2},
                                                                          {4, 4, 3}}) {
        SCOPED_TRACE(testing::Message() << rows << " x " << cols << ", " << kind);
        Matrix matrix{rows, cols};
        for (double& value : matrix.values) value = noise();
        if (kind == 1) std::copy_n(matrix.Column(0), rows, matrix.Column(2));  // two columns are the same
        if (kind == 2) std::fill_n(matrix.Column(1), rows, 0);
        if (kind == 3) std::ranges::fill(matrix.values, 0);
        auto values = svd_truncated_u(matrix);
        ASSERT_TRUE(values);
        auto& [u, s, v] = *values;
        EXPECT_TRUE(std::ranges::is_sorted(s, std::greater()));
        EXPECT_GE(s.back(), 0);
        // Equal columns or a zero column cost the matrix its full rank, and then the smallest
        // singular value has to vanish. For kind 0 it must not.
        EXPECT_EQ(s.back() < 1e-9, kind != 0);
        for (int i = 0; i < cols; ++i)
            for (int k = 0; k < cols; ++k) {
                // This holds for zero singular values too, although the matrix gives no direction
                // for their columns of u.
                EXPECT_NEAR(Product(u, i, u, k), i == k, 1e-12);
                EXPECT_NEAR(Product(v, i, v, k), i == k, 1e-12);
            }
        for (int y = 0; y < rows; ++y)
            for (int x = 0; x < cols; ++x) {
                double sum = 0;
                // The matrix is u times the diagonal of s times v transposed, hence v.At(x, k) and
                // not v.At(k, x).
                for (int k = 0; k < cols; ++k) sum += u.At(y, k) * s[static_cast<size_t>(k)] * v.At(x, k);
                ASSERT_NEAR(sum, matrix.At(y, x), 1e-10);
            }
    }
}

TEST(PseudoInverse, TakesAMatrixBack) {
    Noise noise(-2, 2);
    Matrix matrix{40, 3};
    for (double& value : matrix.values) value = noise();
    std::fill_n(matrix.Column(1), 40, 0);
    auto inverse = CalculatePseudoInv(matrix);
    ASSERT_TRUE(inverse);
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 3; ++k) {
            double sum = 0;
            for (int j = 0; j < 40; ++j) sum += inverse->At(i, j) * matrix.At(j, k);
            // The zero column cannot be recovered, so the product is the identity except for a 0
            // at (1, 1).
            EXPECT_NEAR(sum, i == k && i != 1, 1e-12);
        }
    // 1e308 is finite, but its square is not. Each place is tried, as a check of some elements
    // could miss the others.
    for (const double broken : {static_cast<double>(NAN), static_cast<double>(INFINITY), 1e308})
        for (int i = 0; i < 9; ++i) {
            // Without the broken value this matrix has the determinant 27, so it is not singular
            // by itself.
            Matrix small{3, 3, {1, 2, 3, 4, 5, 6, 7, 8, 0}};
            small.values[static_cast<size_t>(i)] = broken;
            EXPECT_FALSE(CalculatePseudoInv(small)) << broken << " at " << i;
        }
}

}  // namespace
}  // namespace FPixelProc2
