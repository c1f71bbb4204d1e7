#include "Library/lib_PixelProc2/Src/Parameters/SliderSteps.h"

#include <gtest/gtest.h>

namespace {

TEST(SliderSteps, ComeFromAmounts) {
    const struct {
        double amount;
        int noise, residual;
    } cases[] = {{0, 0, 0}, {0.5, 2, 3}, {0.6, 2, 3}, {1 / 6.0, 0, 1}, {1, 4, 6}, {1.7, 4, 6}, {-1, 0, 0}};
    for (auto [amount, noise, residual] : cases) {
        EXPECT_EQ(NoiseStep(amount), noise) << amount;
        EXPECT_EQ(ResidualStep(amount), residual) << amount;
    }
}

}  // namespace
