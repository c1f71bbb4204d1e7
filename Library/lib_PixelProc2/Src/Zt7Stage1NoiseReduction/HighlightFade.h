#pragma once

// How much a rule for shadows still holds at a brightness, in whole numbers from 0 to 14343: all for black, almost
// nothing from a tenth of the range on. For one value or several lanes.
template <class Value>
Value HighlightFade(Value level) {
    Value left = 1 - level / 14343.0;
    for (int i = 0; i < 6; ++i) left = left * left;  // to the power of 64
    return left;
}
