/*
 * Draws the user's tone curve in encoded values and turns it into a table for linear light. It
 * starts from 52 points on the diagonal, which the four parts bend one after the other. These
 * points then control one Bezier curve of 4096 points. Both axes of the result are decoded, and
 * straight lines between the points give a value for each of 65,536 inputs.
 */
#include "Library/lib_PixelProc2/Src/ToneLUT/ToneCurveEditor.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/ToneLUT/BezierCurve.h"
#include "Library/lib_PixelProc2/Src/ToneLUT/TransferCurve.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

namespace ToneCurveEditor {
namespace {

constexpr float kRange = 65535;
constexpr float kTiny = 1.1920929e-7f;

// The curve between the two points is lifted, or lowered by a negative amount.
struct PartParam {
    float m_fAmount;
    Point m_Begin;
    Point m_End;
};
using Parameters = std::array<PartParam, 4>;

// Neighbouring parts overlap.
Parameters parameterFactory(const FPixelProc2::ToneCurveEdits& edits) {
    auto at = [](float x) {
        x = Limit(x, 0.f, kRange);
        return Point{x, x / kRange};
    };
    float split[3];
    // A split of 0 to 255 becomes 0 to 65535, in steps of 257: 64 gives 16448.
    for (int i = 0; i < 3; ++i) split[i] = edits.m_afSplit[i] * kRange / 255;
    const float* amount = edits.m_afAmount;
    // The ends lie on the diagonal and are kept within the range, so a split near either side just
    // narrows its parts.
    return {{{amount[0], at(0), at(split[0])},
             {amount[1], at(split[0] - 8192), at(split[1] + 8192)},
             {amount[2], at(split[1] - 8191), at(split[2] + 16383)},
             {amount[3], at(split[2]), at(kRange)}}};
}

// The ends of other parts move with the curve, so that these begin where it has come to.
void modifyPartOfCurve(std::vector<Point>& curve, Parameters& parts, const PartParam part) {
    if (std::abs(part.m_fAmount) < kTiny) return;
    // An amount of 1 takes the square root of the share: in a part from 0 to 0.5, a point at 0.125
    // has a share of 0.25, which becomes 0.5 and puts it at 0.25.
    const float power = std::exp2(-part.m_fAmount), height = part.m_End.y - part.m_Begin.y;
    auto move = [&](Point& point) {
        // The ends themselves stay put. A part without width has no point strictly inside, so its
        // height of 0 is never divided by.
        if (point.x <= part.m_Begin.x || point.x >= part.m_End.x) return;
        // Rounding or earlier moves may put a point below the part's begin, and a negative share
        // would give NaN.
        const float share = std::max((point.y - part.m_Begin.y) / height, 0.f);
        point.y = part.m_Begin.y + height * std::pow(share, power);
    };
    std::for_each(curve.begin(), curve.end(), move);
    for (PartParam& other : parts) move(other.m_Begin), move(other.m_End);
}

// 4096 points, in the encoding.
std::vector<Point> generateBezierCurve(const std::vector<Point>& curve) {
    std::vector<float> control;
    // The heights suffice: the control points are evenly spaced, so x grows evenly along the
    // Bezier curve and follows from the index below.
    for (const Point& point : curve) control.push_back(point.y);
    std::vector<Point> points;
    for (float y : bezierForMultiThread(control, 0, 4096))
        points.push_back({static_cast<float>(points.size()) * (kRange / 4095), y});
    return points;
}

// The curve's values at 0 to 65535, by straight lines between the points.
std::vector<float> interpolateIntegerIndex(const std::vector<Point>& points) {
    std::vector<float> values(65536);
    // Moves on with x and never back, so the points must be sorted by x. There must be at least
    // two.
    size_t next = 1;
    for (size_t i = 0; i < values.size(); ++i) {
        const auto x = static_cast<float>(i);
        while (next < points.size() - 1 && x > points[next].x) ++next;
        const Point &a = points[next - 1], &b = points[next];
        const float weight = (x - a.x) / (b.x - a.x);
        values[i] = (1 - weight) * a.y + weight * b.y;
    }
    return values;
}

}  // namespace

std::vector<float> linspace(float from, float to, int count) {
    if (count <= 0 || to - from < kTiny) return {};
    std::vector<float> values;
    for (int i = 0; i < count - 1; ++i)
        values.push_back(from + static_cast<float>(i) * ((to - from) / static_cast<float>(count - 1)));
    // Added as it is, so that rounding in the steps can't shift the end. A count of 1 gives this
    // value alone.
    values.push_back(to);
    return values;
}

std::vector<float> bezierForMultiThread(std::span<const float> control, int first, int last) {
    // There are always 4095 steps, whatever the range, so stretches computed separately join up to
    // the same curve.
    return last > first ? GetBezierCurve(control, last - first, 4095, first) : std::vector<float>();
}

void applyUngammaToLUT(std::span<float> values, FColorSpace space) {
    const TransferCurve encoding(space);
    // The divisor holds through the loop: the last value comes last, and decoding 1 gives 1. It
    // must not be 0.
    for (float& value : values) value = static_cast<float>(values.back() * encoding.Decode(value / values.back()));
}

}  // namespace ToneCurveEditor

void FPixelProc2::GenerateToneCurveEditorLut(const FCLUTTemplate<uint16_t, FColorUInt16>& table,
                                             const ToneCurveEdits& edits, FColorSpace space) {
    using namespace ToneCurveEditor;
    std::vector<Point> curve;
    for (float x : linspace(0, kRange, 52)) curve.push_back({x, x / kRange});
    Parameters parts = parameterFactory(edits);
    // The order counts: a later part starts from the heights that earlier ones have left at its
    // ends.
    for (const PartParam& part : parts) modifyPartOfCurve(curve, parts, part);

    std::vector<Point> points = generateBezierCurve(curve);
    const TransferCurve encoding(space);
    for (Point& point : points) {
        // Decoding keeps the points in order but spaces them unevenly, hence the interpolation
        // afterwards. With a gamma of 2.2, the middle of the axis moves to about 0.22 of it.
        point.x = static_cast<float>(encoding.Decode(point.x / kRange) * kRange);
        point.y = static_cast<float>(encoding.Decode(point.y));
    }
    const std::vector<float> values = interpolateIntegerIndex(points);
    const size_t last = std::min<size_t>(table.GetMask(), values.size() - 1);
    for (int c = 0; c < 3; ++c) {
        uint16_t* entries = table.GetChannel(c);
        for (size_t i = 0; i <= last; ++i)
            entries[i] = static_cast<uint16_t>(Limit(values[i] * static_cast<float>(last) + 0.5f, 0.f, kRange));
        std::fill(entries + last + 1, entries + table.GetSize(), entries[last]);
    }
}
