#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

// Coefficients from the highest power down. Polynomials are worked out in two halves, which need not wait for each
// other.
template <class... Coefficients>
double Polynomial(double x, double sum, Coefficients... rest) {
    ((sum = std::fma(sum, x, rest)), ...);
    return sum;
}

// 2 to the power of x, for results that a float holds; beyond them 0 or infinity. Not-a-number gives 0.
inline float TwoToThe(double x) {
    double power = std::min(std::max(-1000.0, x), 1000.0);
    double rounded = power + 0x1.8p52;  // its lowest bits hold the nearest whole number
    double rest = (power - (rounded - 0x1.8p52)) * 0.6931471805599453;
    double result = std::fma(Polynomial(rest * rest, 1 / 39916800., 1 / 362880., 1 / 5040., 1 / 120., 1 / 6., 1.), rest,
                             Polynomial(rest * rest, 1 / 3628800., 1 / 40320., 1 / 720., 1 / 24., 1 / 2., 1.));
    return static_cast<float>(
        std::bit_cast<double>(std::bit_cast<uint64_t>(result) + (std::bit_cast<uint64_t>(rounded) << 52)));
}

// x to the power of y, for x above 0. Worked out in double precision, so it is the nearest float in all but a few cases
// in a million, and the same one everywhere. The compiler takes loops over it into vector lanes, which it cannot do
// with std::pow.
inline float Power(float x, float y) {
    // x is 2^exponent * m, with m between the roots of 1/2 and 2.
    constexpr uint64_t kRootOfHalf = 0x3FE6A09E667F3BCD, kFraction = 0x000FFFFFFFFFFFFF;
    uint64_t bits = std::bit_cast<uint64_t>(static_cast<double>(x)) - kRootOfHalf + 0x4000000000000000;
    double exponent = std::bit_cast<double>((bits >> 52) | 0x4330000000000000) - (0x1p52 + 1024);
    double m = std::bit_cast<double>((bits & kFraction) + kRootOfHalf);

    // ln m = 2 artanh s
    double s = (m - 1) / (m + 1), s2 = s * s;
    double series = std::fma(Polynomial(s2 * s2, 1 / 15., 1 / 11., 1 / 7., 1 / 3.), s2,
                             Polynomial(s2 * s2, 1 / 13., 1 / 9., 1 / 5., 1.));
    constexpr double kLn2 = 0.6931471805599453;
    double log2 = std::fma(s * (2 / kLn2), series, exponent);

    return TwoToThe(log2 * y);
}

// e to the power of x, in the same way.
inline float Exp(float x) { return TwoToThe(x * 1.4426950408889634); }
