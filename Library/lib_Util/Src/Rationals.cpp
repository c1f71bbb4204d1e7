/*
 * Converts doubles into the signed fraction and the fixed point format of the adjustment record.
 */
#include "Library/lib_Util/Src/Rationals.h"

#include "Library/lib_Util/Src/FDebug.h"

tagSRATIONAL FLOAT2SRATIONAL(double value) {
    double tenths = value * 10;
    if (!(tenths > -2147483647.0 && tenths < 2147483647.0)) return {0, 10};  // NaN and what no field can hold
    // The cast cuts towards zero, hence the half: 1.26 gives 12.6, then 13.1, and is stored as
    // 13/10.
    return {static_cast<int32_t>(tenths >= 0 ? tenths + 0.5 : tenths - 0.5), 10};
}

uint16_t FLOAT2US(double fParam) {
    F_ASSERT("Library/lib_Util/Src/Rationals", fParam * 32768.0 < 65535);
    return fParam > 0 ? static_cast<uint16_t>(fParam * 32768.0) : 0;
}
