/*
 * Evaluates a Bezier curve of any degree by blending neighbouring control values, with blocks of
 * sixteen points shared out among the cores.
 */
#include "Library/lib_PixelProc2/Src/ToneLUT/BezierCurve.h"

#include <array>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"

// Draws straight lines between the control points, then between points on those lines, until one is left (de
// Casteljau): for sixteen points of the curve at a time.
std::vector<float> GetBezierCurve(std::span<const float> control, int count, double steps, int first) {
    constexpr int kLanes = 8, kPoints = 2 * kLanes;
    const int blocks = (count + kPoints - 1) / kPoints;
    // Rounded up to whole blocks, since the stores write eight values at a time: 20 points take 2
    // blocks, or 32 values, and the surplus is cut off at the end.
    std::vector<float> points(static_cast<size_t>(blocks) * kPoints);
    ForRowBands(static_cast<uint32_t>(blocks), NumSysCores(), [&](int firstBlock, int lastBlock) {
        std::vector<std::array<Float8, 2>> lines(control.size());
        for (int block = firstBlock; block <= lastBlock; ++block) {
            float* target = &points[static_cast<size_t>(block) * kPoints];
            for (int i = 0; i < kPoints; ++i) target[i] = static_cast<float>((first + block * kPoints + i) / steps);
            const Float8 w0 = LoadFloat8(target), w1 = LoadFloat8(target + kLanes), v0 = 1 - w0, v1 = 1 - w1;
            for (size_t i = 0; i < control.size(); ++i) lines[i] = {AllFloat8(control[i]), AllFloat8(control[i])};
            // Working upwards in place is possible because entry i + 1 still holds the previous
            // round's value. There must be at least one control point, else size() - 1 wraps
            // around.
            for (size_t left = control.size() - 1; left > 0; --left)
                for (size_t i = 0; i < left; ++i)
                    lines[i] = {v0 * lines[i][0] + w0 * lines[i + 1][0], v1 * lines[i][1] + w1 * lines[i + 1][1]};
            StoreFloat8(target, lines[0][0]);
            StoreFloat8(target + kLanes, lines[0][1]);
        }
    });
    points.resize(static_cast<size_t>(count));
    return points;
}
