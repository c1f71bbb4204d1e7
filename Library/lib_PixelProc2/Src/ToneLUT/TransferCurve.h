#pragma once

#include <cmath>

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"

// The standard's transfer curve of a colour space, from linear light to the encoding and back, both 0 to 1: a line near
// black, then a power. Unknown spaces count as sRGB.
class TransferCurve {
public:
    explicit constexpr TransferCurve(FColorSpace space) {
        switch (space) {
            case 1:
            case 3:
            case 5:
            case 7:
            case 9:
            case 10:
                *this = {2.2, 0, 1, 0, 0};
                break;
            case 4:
            case 6:
            case 8:
            case 11:
                *this = {1.8, 0, 1, 0, 0};
                break;
            default:
                *this = {2.4, 0.055, 12.92, 0.0031308, 0.04045};
        }
    }
    double GetGamma() const { return m_dGamma; }
    double Encode(double x) const {
        return x < m_dLinearLimit ? m_dSlope * x : std::pow(x, 1 / m_dGamma) * (1 + m_dOffset) - m_dOffset;
    }
    double Decode(double y) const {
        return y < m_dEncodedLimit ? y / m_dSlope : std::pow((y + m_dOffset) / (1 + m_dOffset), m_dGamma);
    }

private:
    constexpr TransferCurve(double gamma, double offset, double slope, double linearLimit, double encodedLimit)
        : m_dGamma(gamma),
          m_dOffset(offset),
          m_dSlope(slope),
          m_dLinearLimit(linearLimit),
          m_dEncodedLimit(encodedLimit) {}

    double m_dGamma;
    double m_dOffset;
    double m_dSlope;
    double m_dLinearLimit;
    double m_dEncodedLimit;
};

// The same for sRGB alone.
inline double RemoveSRGBGamma3(double y) { return TransferCurve(2).Decode(y); }
