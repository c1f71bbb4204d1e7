/*
 * Provides colour value types in double, float and integer precision, with arithmetic per channel.
 * Mixed operands meet in the double type, because conversions to it are implicit while those to
 * float or from floating point to integer must be spelled out. Integer colours have no operators
 * of their own and compute as doubles.
 */
#pragma once

#include <cmath>
#include <cstdint>
#include <type_traits>

// Colours as plain values; channels always stand in the order red, green, blue. Operators work channel by channel. What
// widens happens by itself, what narrows is written out.

struct FColorFloat32;
// Declared early because the constructors of FColorFloat name these types; their bodies follow
// once all of them are complete.
struct FColorInt;
struct FColorUInt16;

struct FColorFloat {
    double r = 0, g = 0, b = 0;

    constexpr FColorFloat() = default;
    // Explicit, so a plain number never turns into a grey colour unnoticed.
    constexpr explicit FColorFloat(double all) : r(all), g(all), b(all) {}
    constexpr FColorFloat(double red, double green, double blue) : r(red), g(green), b(blue) {}
    constexpr FColorFloat(const FColorFloat32& c);
    constexpr FColorFloat(const FColorInt& c);
    constexpr FColorFloat(const FColorUInt16& c);

    // The weights add up to 1, so a grey keeps its value. (100, 200, 40) gives 30 + 110 + 6 = 146.
    double Luminance() const { return 0.3 * r + 0.55 * g + 0.15 * b; }
    bool operator==(const FColorFloat&) const = default;
};

struct FColorFloat32 {
    float r = 0, g = 0, b = 0;

    constexpr FColorFloat32() = default;
    constexpr explicit FColorFloat32(float all) : r(all), g(all), b(all) {}
    constexpr FColorFloat32(float red, float green, float blue) : r(red), g(green), b(blue) {}
    constexpr explicit FColorFloat32(const FColorFloat& c)
        : r(static_cast<float>(c.r)), g(static_cast<float>(c.g)), b(static_cast<float>(c.b)) {}
    constexpr explicit FColorFloat32(const FColorInt& c);

    // Compares exactly, without tolerance; a channel that is not a number makes a colour unequal
    // even to itself.
    bool operator==(const FColorFloat32&) const = default;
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
// A zero channel in the divisor doesn't throw: the result is infinite, or not a number for 0 / 0.
// Callers have to expect both.
constexpr FColorFloat operator/(const FColorFloat& a, const FColorFloat& b) {
    return {a.r / b.r, a.g / b.g, a.b / b.b};
}
// The number must stand on the right, as there is no overload for a number times a colour.
constexpr FColorFloat operator*(const FColorFloat& a, double f) { return {a.r * f, a.g * f, a.b * f}; }
constexpr FColorFloat operator/(const FColorFloat& a, double f) { return {a.r / f, a.g / f, a.b / f}; }

constexpr FColorFloat32 operator+(const FColorFloat32& a, const FColorFloat32& b) {
    return {a.r + b.r, a.g + b.g, a.b + b.b};
}
constexpr FColorFloat32 operator-(const FColorFloat32& a, const FColorFloat32& b) {
    return {a.r - b.r, a.g - b.g, a.b - b.b};
}
constexpr FColorFloat32 operator*(const FColorFloat32& a, const FColorFloat32& b) {
    return {a.r * b.r, a.g * b.g, a.b * b.b};
}
constexpr FColorFloat32 operator/(const FColorFloat32& a, const FColorFloat32& b) {
    return {a.r / b.r, a.g / b.g, a.b / b.b};
}
// A factor counts in double precision; each channel is narrowed once.
constexpr FColorFloat32 operator*(const FColorFloat32& a, double f) {
    return {static_cast<float>(a.r * f), static_cast<float>(a.g * f), static_cast<float>(a.b * f)};
}
constexpr FColorFloat32 operator/(const FColorFloat32& a, double f) {
    return {static_cast<float>(a.r / f), static_cast<float>(a.g / f), static_cast<float>(a.b / f)};
}

// Limits the compound operators below to the two floating-point colours. Both sides must have the
// same type, since Color is deduced from each: adding a double colour to a float one in place
// doesn't compile and needs an explicit narrowing first.
template <class Color>
concept FloatColor = std::is_same_v<Color, FColorFloat> || std::is_same_v<Color, FColorFloat32>;
template <FloatColor Color>
constexpr Color& operator+=(Color& a, const Color& b) {
    return a = a + b;
}
template <FloatColor Color>
constexpr Color& operator-=(Color& a, const Color& b) {
    return a = a - b;
}
template <FloatColor Color>
constexpr Color& operator*=(Color& a, const Color& b) {
    return a = a * b;
}
template <FloatColor Color>
constexpr Color& operator/=(Color& a, const Color& b) {
    return a = a / b;
}
// For float colours this goes through the operator above that multiplies in double and narrows
// once.
template <FloatColor Color>
constexpr Color& operator*=(Color& a, double f) {
    return a = a * f;
}
template <FloatColor Color>
constexpr Color& operator/=(Color& a, double f) {
    return a = a / f;
}

inline FColorFloat fabs(const FColorFloat& c) { return {std::fabs(c.r), std::fabs(c.g), std::fabs(c.b)}; }
// One infinite or not-a-number channel is enough to fail.
inline bool IsFinite(const FColorFloat& c) { return std::isfinite(c.r) && std::isfinite(c.g) && std::isfinite(c.b); }

// Turns into FColorInt by itself, but not into FColorFloat, because that would take two implicit
// conversions in a row.
struct FColorInt16 {
    int16_t r = 0, g = 0, b = 0;
    bool operator==(const FColorInt16&) const = default;
};

struct FColorUInt16 {
    uint16_t r = 0, g = 0, b = 0;
    bool operator==(const FColorUInt16&) const = default;
};

// An integer colour that knows the largest value of its channels.
struct FColorInt {
    static constexpr double kNoMaximum = 2147483647.0;
    // Only carried along: no constructor limits the channels to it. It takes part in ==, so equal
    // channels with different maxima compare unequal.
    double maximum = kNoMaximum;
    int r = 0, g = 0, b = 0;

    constexpr FColorInt() = default;
    constexpr explicit FColorInt(int all) : r(all), g(all), b(all) {}
    constexpr FColorInt(int red, int green, int blue, double max = kNoMaximum)
        : maximum(max), r(red), g(green), b(blue) {}
    constexpr FColorInt(const FColorInt16& c) : r(c.r), g(c.g), b(c.b) {}
    // Limited to what fits and cut off towards 0; doubles after 0.5 was added. Not-a-number becomes the lower limit.
    constexpr explicit FColorInt(const FColorFloat32& c) : r(Cut(c.r)), g(Cut(c.g)), b(Cut(c.b)) {}
    // Adding 0.5 before cutting rounds positive values to the nearest: 2.6 becomes 3, where the
    // float version gives 2. Negative ones move towards 0: -2.6 becomes -2.1 and then -2.
    constexpr explicit FColorInt(const FColorFloat& c) : r(Cut(c.r + 0.5)), g(Cut(c.g + 0.5)), b(Cut(c.b + 0.5)) {}
    bool operator==(const FColorInt&) const = default;

private:
    // The limits come before the cast, which is undefined for values an int can't hold. The
    // negated comparison also catches not-a-number, for which each comparison is false. The lower
    // limit is -2147483647, one above the smallest int.
    static constexpr int Cut(double v) {
        return !(v > -kNoMaximum) ? -2147483647 : v < kNoMaximum ? static_cast<int>(v) : 2147483647;
    }
};

// These stand here because they read members of types that were incomplete when FColorFloat was
// defined.
constexpr FColorFloat::FColorFloat(const FColorFloat32& c) : r(c.r), g(c.g), b(c.b) {}
constexpr FColorFloat::FColorFloat(const FColorInt& c) : r(c.r), g(c.g), b(c.b) {}
constexpr FColorFloat::FColorFloat(const FColorUInt16& c) : r(c.r), g(c.g), b(c.b) {}
constexpr FColorFloat32::FColorFloat32(const FColorInt& c)
    : r(static_cast<float>(c.r)), g(static_cast<float>(c.g)), b(static_cast<float>(c.b)) {}

// Red, green and the four blue samples of one 2 x 2 block.
struct FColorFloat32114 {
    float r = 0, g = 0, b1 = 0, b2 = 0, b3 = 0, b4 = 0;
    bool operator==(const FColorFloat32114&) const = default;
};
