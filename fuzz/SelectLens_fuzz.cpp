/*
 * Runs SelectLens on arbitrary profile text at several focal lengths and aborts when a red or blue
 * coefficient is not a number from -10 to 10.
 */
#include <cmath>
#include <cstdlib>
#include <string>

#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/LensProfile.h"
#include "fuzz/FuzzTarget.h"

std::vector<std::vector<uint8_t>> Seeds() {
    const std::string profile =
        "1\nLens\r\n3\n4\n5\n6\n7\n1.0\n9\n10\n11\n12\n13\n3\n15\n16\n17\n"
        "28 4 9 1.0003 0 0 0 0.9998 0 0 0\n50 2,8 9 1.0004 -0.1 0 0 1 0 0 0\r\n70 4 9 1.2e0 0 0 0 0.9997 0 0 0\n";
    return {std::vector<uint8_t>(profile.begin(), profile.end())};
}

// Whatever the text says, the coefficients are numbers that a picture can be corrected by.
void RunCase(std::span<const uint8_t> input) {
    // The copy puts a zero behind the text, which the input lacks and a plain character pointer
    // needs.
    const std::string profile(input.begin(), input.end());
    // The seed lists 28, 50 and 70: two of these match, 35 lies between entries and 0 below them
    // all.
    for (const float focalLength : {28.f, 35.f, 50.f, 0.f}) {
        FPixelProc2::LensDetails lens;
        lens.m_fFocalLength = focalLength, lens.m_fFNumber = 4, lens.m_fFocusDistance = 3;
        lens.m_pProfile = profile.c_str();
        FPixelProc2::CACorrectionData ca;
        ca.m_bEnabled = ca.m_bAutomatic = true;
        SelectLens(lens, 1, 1, ca);
        // The test is negated so that NaN, for which every comparison is false, aborts too.
        for (const FColorFloat& c : ca.m_acfCoefficients)
            if (!(std::abs(c.r) <= 10 && std::abs(c.b) <= 10)) std::abort();
    }
}
