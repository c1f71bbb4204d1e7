/*
 * Holds colours in double, float and integer form, with arithmetic done channel by channel.
 * Calculations are meant to run in FColorFloat: FColorFloat32 turns into it without a cast, so
 * sums, differences and quotients of two float colours come out in double precision. The way back
 * loses precision and has to be written out.
 */
#pragma once

#include <cmath>
#include <cstdint>

// Colours as plain values; channels always stand in the order red, green, blue.

struct FColorFloat32;

// Comparison is exact, without a tolerance, as for the other types here.
struct FColorFloat {
    double r = 0, g = 0, b = 0;

    constexpr FColorFloat() = default;
    // Explicit, so that a plain number doesn't silently become a grey.
    constexpr explicit FColorFloat(double all) : r(all), g(all), b(all) {}
    constexpr FColorFloat(double red, double green, double blue) : r(red), g(green), b(blue) {}
    constexpr FColorFloat(const FColorFloat32& c);

    // The weights add up to 1, so a grey keeps its value; 100, 200, 40 gives 30 + 110 + 6 = 146.
    double Luminance() const { return 0.3 * r + 0.55 * g + 0.15 * b; }
    FColorFloat& operator+=(const FColorFloat& c) { return *this = FColorFloat(r + c.r, g + c.g, b + c.b); }
    bool operator==(const FColorFloat&) const = default;
};
constexpr FColorFloat operator+(const FColorFloat& a, const FColorFloat& b) {
    return {a.r + b.r, a.g + b.g, a.b + b.b};
}
constexpr FColorFloat operator-(const FColorFloat& a, const FColorFloat& b) {
    return {a.r - b.r, a.g - b.g, a.b - b.b};
}
constexpr FColorFloat operator*(const FColorFloat& a, const FColorFloat& b) {
    return {a.r * b.r, a.g * b.g, a.b * b.b};
}
constexpr FColorFloat operator*(const FColorFloat& a, double f) { return {a.r * f, a.g * f, a.b * f}; }
// Divisors aren't checked: a channel of 0 gives an infinity or NaN in that channel alone.
constexpr FColorFloat operator/(const FColorFloat& a, const FColorFloat& b) {
    return {a.r / b.r, a.g / b.g, a.b / b.b};
}
constexpr FColorFloat operator/(const FColorFloat& a, double f) { return {a.r / f, a.g / f, a.b / f}; }

inline FColorFloat fabs(const FColorFloat& c) { return {std::fabs(c.r), std::fabs(c.g), std::fabs(c.b)}; }

struct FColorFloat32 {
    float r = 0, g = 0, b = 0;

    constexpr FColorFloat32() = default;
    constexpr FColorFloat32(float red, float green, float blue) : r(red), g(green), b(blue) {}
    constexpr explicit FColorFloat32(const FColorFloat& c)
        : r(static_cast<float>(c.r)), g(static_cast<float>(c.g)), b(static_cast<float>(c.b)) {}

    // Each channel is multiplied in double precision and narrowed again.
    constexpr FColorFloat32 operator*(double f) const {
        return {static_cast<float>(r * f), static_cast<float>(g * f), static_cast<float>(b * f)};
    }
    bool operator==(const FColorFloat32&) const = default;
};
// Defined down here because it reads members of FColorFloat32, which must be complete first.
constexpr FColorFloat::FColorFloat(const FColorFloat32& c) : r(c.r), g(c.g), b(c.b) {}

// An integer colour that knows the largest value of its channels.
struct FColorInt {
    static constexpr double kNoMaximum = 2147483647.0;
    // Merely carried along: the constructor doesn't limit the channels to it. It takes part in
    // `==`, so equal channels with different maxima compare unequal.
    double maximum = kNoMaximum;
    int r = 0, g = 0, b = 0;

    constexpr FColorInt() = default;
    constexpr FColorInt(int red, int green, int blue, double max = kNoMaximum)
        : maximum(max), r(red), g(green), b(blue) {}
    bool operator==(const FColorInt&) const = default;
};

struct FColorInt16 {
    int16_t r = 0, g = 0, b = 0;
    bool operator==(const FColorInt16&) const = default;
};

struct FColorUInt16 {
    uint16_t r = 0, g = 0, b = 0;
    bool operator==(const FColorUInt16&) const = default;
};

// Red, green and the four blue samples of one 2 x 2 block.
struct FColorFloat32114 {
    float r = 0, g = 0, b1 = 0, b2 = 0, b3 = 0, b4 = 0;
    bool operator==(const FColorFloat32114&) const = default;
};
