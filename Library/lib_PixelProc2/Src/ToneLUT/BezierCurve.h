#pragma once

#include <span>
#include <vector>

// `count` points of a Bezier curve from the point `first` on, when `steps` of them lie between its ends.
std::vector<float> GetBezierCurve(std::span<const float> control, int count, double steps, int first = 0);
