#pragma once

#include <span>
#include <vector>

// The first `count` points of a Bezier curve, of which `steps` lie between its ends.
std::vector<float> GetBezierCurve(std::span<const float> control, int count, double steps);
