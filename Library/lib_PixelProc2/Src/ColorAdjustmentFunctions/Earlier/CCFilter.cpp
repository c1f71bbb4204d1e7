/*
 * Turns colour gains into filter densities and back, as numbers or as text; the text functions go
 * through the numeric ones. Only the ratios of the gains survive: the strongest channel gets
 * density 0 and comes back as 1.
 */
#include "Library/lib_PixelProc2/Src/ColorAdjustmentFunctions/Earlier/CCFilter.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

FColorInt RGBGainsToCMYFilter(FColorFloat gains) {
    const double most = std::max({gains.r, gains.g, gains.b});
    auto density = [most](double gain) {
        // With 0.3 added, the cut to int rounds up only from a fraction of 0.7: half the strongest
        // gain gives 30.1 + 0.3, so 30. A gain of 0 gives infinity, which has to be limited before
        // the conversion.
        return static_cast<int>(Limit(0.3 - 100 * std::log10(gain / most), 0.0, FColorInt::kNoMaximum));
    };
    return {density(gains.r), density(gains.g), density(gains.b)};
}

FColorFloat CMYFilterToRGBGains(FColorInt filter) {
    auto gain = [](int density) { return std::pow(10, -density / 100.0); };
    return {gain(filter.r), gain(filter.g), gain(filter.b)};
}

void RGBGainsToCCString(FColorFloat gains, char* text) {
    const FColorInt filter = RGBGainsToCMYFilter(gains);
    std::string result;
    auto add = [&](int density, char letter) {
        if (density == 0) return;
        if (!result.empty()) result += '+';
        result += std::to_string(density) + letter;
    };
    add(filter.r, 'C');
    add(filter.g, 'M');
    add(filter.b, 'Y');
    // The strongest channel adds no part, so the longest text is two parts of ten digits and a
    // letter, a plus and the end: 24 characters.
    std::strcpy(text, result.empty() ? "0" : result.c_str());
}

FColorFloat CCStringToRGBGains(const char* text) {
    FColorInt filter;
    uint32_t number = 0;
    for (; *text; ++text) {
        const int density = static_cast<int>(number);
        switch (*text) {
            case '+':
                // A letter leaves the number standing; only a plus clears it, so that "20C+10Y"
                // gives 20 to C and then 10, not 2010, to Y.
                number = 0;
                break;
            case 'C':
                filter.r = density;
                break;
            case 'M':
                filter.g = density;
                break;
            case 'Y':
                filter.b = density;
                break;
            default:
                number = number * 10 + static_cast<uint32_t>(*text - '0');
        }
    }
    return CMYFilterToRGBGains(filter);
}
