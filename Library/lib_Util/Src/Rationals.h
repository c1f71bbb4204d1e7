#pragma once

#include <cstdint>

#include "interface/EngineInterface.h"

// The number formats of the adjustment record.

inline bool HasValue(tagSRATIONAL ratio) { return ratio.iDenominator != 0; }
inline bool HasValue(tagRATIONAL ratio) { return ratio.uiDenominator != 0; }
// Without a value 0.
inline double SRAT2FLOAT(tagSRATIONAL value) {
    return value.iDenominator ? static_cast<double>(value.iNumerator) / value.iDenominator : 0.0;
}
inline double RAT2FLOAT(tagRATIONAL value) {
    return value.uiDenominator ? static_cast<double>(value.uiNumerator) / value.uiDenominator : 0.0;
}
inline tagSRATIONAL SetSRATIONAL(int numerator, int denominator) { return {numerator, denominator}; }
tagSRATIONAL FLOAT2SRATIONAL(double value);  // in tenths, halves away from zero

// Fixed point with 1.0 = 32768.
inline double US2FLOAT(uint16_t value) { return value / 32768.0; }
uint16_t FLOAT2US(double value);  // asserts that it fits; negative gives 0
