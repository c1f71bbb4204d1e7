#pragma once

#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"

inline Float8 Brightest(const Color8& c) { return Max8(Max8(c.r, c.g), c.b); }

// How much a rule for shadows still holds at a brightness: all for `black`, almost nothing from a tenth of the range
// on. `offset` is taken off the whole levels between them.
inline Float8 HighlightFade(Float8 brightness, double black, int offset) {
    auto fade = [=](Double4 v) {
        Double4 left = 1 - (RoundHalfUp(Limit(v - black, 1, 14343)) - offset) / 14343.0;
        for (int i = 0; i < 6; ++i) left = left * left;  // to the power of 64
        return left;
    };
    return InDoubles(fade, brightness);
}
