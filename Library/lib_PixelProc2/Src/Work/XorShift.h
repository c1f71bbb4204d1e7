#pragma once

#include <cstdint>

namespace FPixelProc2 {

// Mixes two words into one: the film grain's hash, the same on every thread.
constexpr uint32_t XorShiftFixed(uint32_t a, uint32_t b) {
    uint32_t t = a ^ (a << 11);
    return b ^ (b >> 19) ^ t ^ (t >> 8);
}

// One step of a random generator whose state is x, y, z and w; not all of them 0. Answers the new w.
constexpr uint32_t XorShift(uint32_t& x, uint32_t& y, uint32_t& z, uint32_t& w) {
    uint32_t next = XorShiftFixed(x, w);
    x = y, y = z, z = w, w = next;
    return w;
}

}  // namespace FPixelProc2
