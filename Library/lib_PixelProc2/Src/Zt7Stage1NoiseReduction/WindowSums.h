#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"

// What a bilateral filter adds up over the windows around neighbouring pixels, which takes nearly all of its time.

// The weight of a pixel by its distance from the centre, in steps of 1/2047 of exp(-8).
struct RangeWeights {
    static constexpr int kSize = 2048;
    float weight[kSize + 1];  // 0 from `limit` on
    float limit;

    // The first weights once more, as products of two numbers: that of step i is coarse[i / 32] x fine[i % 32]. A
    // number is a float and the rest that it leaves.
    static constexpr float kFactored = 512;
    struct Factors {
        alignas(64) float coarse[16], coarseRest[16];
        alignas(64) float fine[32], fineRest[32];
    } factors;

    explicit RangeWeights(float threshold);
};

// In which directions windows shrink. Only square ones repeat the picture's last row below it.
enum class Shrinks { AllRound, Sideways, SidewaysAndUp };

// The windows around neighbouring pixels.
struct Windows {
    const float *r, *g, *b;  // the first of the pixels in padded planes
    int64_t line;
    int up, down, side;  // how far the largest of them reaches
    int step;            // of the columns every `step`th counts, from the first one of a window on
    Shrinks shrinks;
    bool differ = false;  // in size
};

// A number for each pixel.
struct WindowSums {
    static constexpr int kMost = 16;
    struct Colors {
        alignas(64) float r[kMost], g[kMost], b[kMost];
        void Set(int i, const Color8& c) { StoreFloat8(r + i, c.r), StoreFloat8(g + i, c.g), StoreFloat8(b + i, c.b); }
        Color8 Get(int i) const { return {LoadFloat8(r + i), LoadFloat8(g + i), LoadFloat8(b + i)}; }
    };
    Colors factors;                    // take squared differences to steps of the weights
    alignas(64) int32_t reach[kMost];  // of its window, where they differ
    Colors colors;                     // the sums
    alignas(64) float weights[kMost];

    // Room for a row of the windows: where the weights of its pixels lie in the table.
    struct Places {
        alignas(64) float v[kMost];
    };
    std::vector<Places> places;

    // `side` is how far any window may reach to its sides.
    explicit WindowSums(int side) : places(static_cast<size_t>(2 * side + 1)) {}
};

// Adds up the windows around so many pixels.
struct WindowAdder {
    int lanes;
    void (*AddUp)(const Windows& windows, const RangeWeights& weights, WindowSums& sums);
};
// Those that this processor has lanes for, the widest one last. All come to the same bits.
std::span<const WindowAdder> GetWindowAdders();
