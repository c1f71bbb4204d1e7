/*
 * Compares GetBezierCurve, for 53 noisy control values, with a curve found by mixing neighbouring
 * values again and again.
 */
#include "Library/lib_PixelProc2/Src/ToneLUT/BezierCurve.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

TEST(BezierCurve, EqualsDeCasteljausConstruction) {
    std::vector<float> control(53);
    Paint(control.data(), 53, 1, Noise(0, 1));
    const std::vector<float> curve = GetBezierCurve(control, 101, 100.25);
    ASSERT_EQ(curve.size(), 101u);
    for (size_t i = 0; i < curve.size(); ++i) {
        // The divisor is not the last index, so the curve stops just before its end, at 100 /
        // 100.25 = 0.9975.
        const auto w = static_cast<float>(static_cast<double>(i) / 100.25);
        std::vector<float> points = control;
        // Each round leaves one value less, 52 rounds in all. Working in place needs k to rise,
        // since points[k + 1] must still be the old value.
        for (; points.size() > 1; points.pop_back())
            for (size_t k = 0; k + 1 < points.size(); ++k) points[k] = (1 - w) * points[k] + w * points[k + 1];
        ASSERT_EQ(curve[i], points[0]) << i;
    }
}
