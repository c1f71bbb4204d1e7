/*
 * Checks strided vector routines on small arrays with results worked out by hand. The first test
 * carries y and z from call to call, so a changed step shifts every expectation after it; the
 * others cover lengths and plane rotations.
 */
#include "Library/lib_PixelProc2/Src/ColRowOffsetCorrection/VectorRoutines.h"

#include <gmock/gmock.h>

#include <cmath>
#include <vector>

namespace FPixelProc2 {
namespace {

using testing::ElementsAre;

TEST(VectorRoutines, StepOverNumbersInBothDirections) {
    const std::vector<double> x = {1, 2, 3, 4, 5};
    std::vector<double> y = {10, 20, 30};
    EXPECT_EQ(ddot(3, x.data(), 2, y.data(), 1), 10 + 60 + 150);
    // A negative stride starts at the far end, so y is read as 30, 20, 10 against 1, 3, 5.
    EXPECT_EQ(ddot(3, x.data(), 2, y.data(), -1), 30 + 60 + 50);
    EXPECT_EQ(ddot(3, x.data(), 0, y.data(), 1), 60);
    daxpy(3, 2, x.data(), -2, y.data(), 1);
    EXPECT_THAT(y, ElementsAre(20, 26, 32));
    dscal(2, 10, y.data(), -2);
    EXPECT_THAT(y, ElementsAre(200, 26, 320));
    std::vector<double> z = {7, 8, 9};
    dswap(2, y.data(), 1, z.data(), -2);
    EXPECT_THAT(y, ElementsAre(9, 7, 320));
    EXPECT_THAT(z, ElementsAre(26, 8, 200));
    drot(2, y.data(), 1, z.data(), 2, 0, 1);
    EXPECT_THAT(y, ElementsAre(26, 200, 320));
    EXPECT_THAT(z, ElementsAre(-9, 8, -7));

    for (int none : {0, -1}) {
        daxpy(none, 2, x.data(), -2, y.data(), 1);
        dswap(none, y.data(), 1, z.data(), 1);
        EXPECT_EQ(ddot(none, x.data(), 1, y.data(), 1), 0);
    }
    EXPECT_THAT(y, ElementsAre(26, 200, 320));
}

TEST(VectorRoutines, LengthsNeitherOverflowNorVanish) {
    const std::vector<double> x = {3, 99, -4, 99, 0};
    EXPECT_DOUBLE_EQ(dnrm2(3, x.data(), 2), 5);
    // Unlike ddot, the length does not walk backwards: a negative stride gives 0.
    EXPECT_EQ(dnrm2(3, x.data(), -2), 0);
    EXPECT_EQ(dnrm2(0, x.data(), 1), 0);
    // The square of 3e200 is infinite and that of 3e-200 is zero, so plain summing of squares
    // would fail here.
    for (double size : {1e200, 1e-200}) {
        const std::vector<double> far = {3 * size, 4 * size};
        EXPECT_DOUBLE_EQ(dnrm2(2, far.data(), 1) / size, 5);
    }
    const double nan = NAN;
    EXPECT_TRUE(std::isnan(dnrm2(1, &nan, 1)));
}

TEST(VectorRoutines, TurnAPairIntoItsFirstNumber) {
    // The input of larger magnitude gives r its sign. For 3 and -4, r is -5, c is 3 / -5, and z is
    // 1 / c because b is the larger.
    const struct {
        double a, b, r, z, c, s;
    } cases[] = {{4, 3, 5, 0.6, 0.8, 0.6}, {3, -4, -5, -5 / 3.0, -0.6, 0.8}, {0, 2, 2, 1, 0, 1}, {0, 0, 0, 0, 1, 0}};
    for (const auto& k : cases) {
        double a = k.a, b = k.b, c, s;
        drotg(a, b, c, s);
        EXPECT_DOUBLE_EQ(a, k.r);
        EXPECT_DOUBLE_EQ(b, k.z);
        EXPECT_DOUBLE_EQ(c, k.c);
        EXPECT_DOUBLE_EQ(s, k.s);
    }
    EXPECT_EQ(r8_sign(0), 1);
    EXPECT_EQ(r8_sign(-0.5), -1);
}

}  // namespace
}  // namespace FPixelProc2
