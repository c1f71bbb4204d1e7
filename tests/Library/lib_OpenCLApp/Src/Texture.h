#pragma once

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "tests/kit/Pictures.h"

// Waves of several lengths with noise on them, from black to white.
struct Texture {
    double white;
    Noise noise = Noise(-0.05, 0.05);
    double operator()(int x, int y, int channel) {
        const double waves = std::sin(x / 3.) * std::sin(y / 5.) + std::sin(x / 40. + channel) * std::sin(y / 30.);
        return white * std::clamp(0.3 + 0.25 * waves + noise(), 0., 1.);
    }
};

// The part of all samples that differ by more than so many codes.
inline double Differing(const Picture<FPixelClass48RGB>& a, const Picture<FPixelClass48RGB>& b, int most) {
    double count = 0;
    for (size_t i = 0; i < a.Count(); ++i) {
        const FPixelClass48RGB &p = a.begin()[i], &q = b.begin()[i];
        for (int difference : {p.r - q.r, p.g - q.g, p.b - q.b}) count += std::abs(difference) > most;
    }
    return count / (3 * static_cast<double>(a.Count()));
}
