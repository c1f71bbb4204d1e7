/*
 * Turns a colour space into the constants of a display curve and samples that curve into a lookup
 * table. The constructor picks an exponent and a linear limit, from which SetGammaSpec derives the
 * other constants. CreateGammaLUT then evaluates the curve at a few points, joins them by straight
 * lines and treats the table's upper half as negative input.
 */
#include "Library/lib_PixelProc2/Src/ToneLUT/Earlier/DisplayGamma.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/ToneLUT/TransferCurve.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FException.h"

using namespace FPixelProc2;

FGammaSpec::FGammaSpec(FColorSpace space) {
    if (space >= 12) throw FExceptionPixelProc2("Unknown Color Space");
    if (space == 0)
        SetGammaSpec(1, 0);
    else if (space == 2)
        SetGammaSpec(1 / 2.4, 0.00304);
    else
        SetGammaSpec(1 / TransferCurve(space).GetGamma(), 0);
}

void FGammaSpec::SetGammaSpec(double exponent, double linearLimit) {
    m_fExponent = exponent, m_fLinearLimit = linearLimit;
    m_fOffset = 0, m_fLinearSlope = 1;
    if (linearLimit > 0) {
        // The line meets the power in both value and slope: for exponent 1 / 2.4 and limit 0.00304
        // the offset is about 0.052 and the slope 12.92.
        const double power = std::pow(linearLimit, exponent);
        m_fOffset = (1 - exponent) * power;
        m_fLinearSlope = (power - m_fOffset) / (1 - m_fOffset) / linearLimit;
    }
    m_fToeSlope = 1, m_fToeOffset = 0, m_fToeLimit = 0;
    // An exponent of 1 would divide by zero below, so such curves keep a neutral toe.
    if (exponent >= 1) return;
    m_fToeSlope = 9;
    m_fToeLimit = std::pow(m_fToeSlope / exponent / (m_fOffset + 1), 1 / (exponent - 1));
    // Makes the toe line meet the plain curve at the limit. GammaCompress reads the offset and
    // slope, so these must be set before.
    m_fToeOffset = GammaCompress(m_fToeLimit) - m_fToeSlope * m_fToeLimit;
}

double FGammaSpec::GammaCompress(double x) const {
    return x <= m_fLinearLimit ? x * m_fLinearSlope : (std::pow(x, m_fExponent) - m_fOffset) / (1 - m_fOffset);
}

double FGammaSpec::GammaExpand(double y) const {
    const double x = y / m_fLinearSlope;
    return x <= m_fLinearLimit ? x : std::pow((1 - m_fOffset) * y + m_fOffset, 1 / m_fExponent);
}

double FGammaSpec::GammaCompress2(double x) const {
    const double y =
        x <= m_fToeLimit ? x * m_fToeSlope + m_fToeOffset : (std::pow(x, m_fExponent) - m_fOffset) / (1 - m_fOffset);
    constexpr double kTop = 1.5;  // what the shoulder leads to
    // The result nears 1.5 for large y, while y = 1 comes out as about 0.956, so full white is
    // reached only somewhat above 4096 in the table.
    return y > 0.4 ? kTop * y * std::pow(1 / (std::pow(y, 4) + std::pow(kTop, 4)), 0.25) : y;
}

void FPixelProc2::CreateGammaLUT(const GammaLUT& table, FColorSpace space, unsigned int bits) {
    const FGammaSpec curve(space);
    uint16_t* entries = table.GetData();
    const int white = (1 << bits) - 1;
    auto entry = [white](double y) { return CutHalfUp(y * white); };

    // Straight lines between points that lie further and further apart, up to white.
    int i = 0, from = 0, to = 0, step = 8;
    double before = 0, y = curve.GammaCompress2(0);
    for (; i < 32768; ++i) {
        if (i > to) {
            // The points lie at 0, 8, 17, 27 and so on, dense where the curve bends most.
            from = to, to += step++;
            before = y, y = curve.GammaCompress2(to / 4096.0);
        }
        // At entry 0 both ends are 0; a weight of 1 avoids the division and takes the curve's
        // value there.
        const double weight = to > 0 ? static_cast<double>(i - from) / (to - from) : 1;
        const int value = entry((1 - weight) * before + weight * y);
        if (value >= white) break;
        entries[i] = static_cast<uint16_t>(value);
    }
    std::fill(entries + i, entries + 32768, static_cast<uint16_t>(white));
    // Slightly negative values may still lie on the line near black.
    std::fill(entries + 32768, entries + 65536, uint16_t{0});
    // Index 65535 stands for -1 / 4096. With a gamma of 2.2 the toe starts at about 0.045 for
    // black, so the curve stays above 0 for 20 entries down.
    for (i = 65535; i > 32768 && (y = curve.GammaCompress2((i - 65536) / 4096.0)) > 0; --i)
        entries[i] = static_cast<uint16_t>(entry(y));
}
