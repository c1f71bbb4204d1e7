#pragma once

// Luma Y and the colour differences U and V of standard television, in place of red, green and blue, and back. A round
// trip is exact to about five digits. For doubles, one or several in lanes; each result is a sum from left to right.
template <class Value>
void RGB2YUV(Value& r, Value& g, Value& b) {
    Value y = 0.299 * r + 0.587 * g + 0.114 * b;
    Value u = -0.14713 * r - 0.28886 * g + 0.436 * b;
    b = 0.615 * r - 0.51499 * g - 0.10001 * b;
    r = y, g = u;
}
template <class Value>
void YUV2RGB(Value& y, Value& u, Value& v) {
    Value r = y + 1.13983 * v;
    Value g = y - 0.39465 * u - 0.5806 * v;
    v = y + 2.03211 * u;
    y = r, u = g;
}
