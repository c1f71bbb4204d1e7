// WindowSums.cpp reads this once for each number of lanes, after it has said what they can do.

// The weights from 1 down to 0.75: there exp(-8/2047 x) is 1 - 65568 x / 2^24, which is exact for whole x, and a rest
// too small for its own errors to show.
Lanes LargeWeight(Lanes place) {
    const Lanes x = CutOff(place);
    Lanes rest = All(-0x1.e658fap-48f);
    for (float c : {0x1.5423a4p-37f, -0x1.55c97cp-27f, 0x1.003ffp-17f, -0x1.f64b58p-31f}) rest = Fma(rest, x, All(c));
    return Fma(rest, x, Fma(x, All(-65568.f / (1 << 24)), All(1)));
}

template <bool largeWeights, bool differ>
void AddUp(const Windows& windows, const RangeWeights& weights, WindowSums& sums) {
    const Lanes centerR = Load(windows.r), centerG = Load(windows.g), centerB = Load(windows.b);
    const Lanes factorR = Load(sums.factors.r), factorG = Load(sums.factors.g), factorB = Load(sums.factors.b);
    const Lanes limit = All(weights.limit);
    const Wholes reach = differ ? LoadWholes(sums.reach) : Wholes{};
    Lanes sumR{}, sumG{}, sumB{}, sum{};
    for (int dy = -windows.up; dy <= windows.down; ++dy) {
        const int64_t row = dy * windows.line;
        const float *rowR = windows.r + row, *rowG = windows.g + row, *rowB = windows.b + row;
        const bool shrinksHere =
            windows.shrinks == Shrinks::AllRound || (windows.shrinks == Shrinks::SidewaysAndUp && dy < 0);
        for (int dx = -windows.side; dx <= windows.side; dx += differ ? 1 : windows.step) {
            const Lanes r = Load(rowR + dx), g = Load(rowG + dx), b = Load(rowB + dx);
            const Lanes apartR = r - centerR, apartG = g - centerG, apartB = b - centerB;
            const Lanes place =
                factorR * (apartR * apartR) + factorG * (apartG * apartG) + factorB * (apartB * apartB) + 0.5f;
            Wholes counts = place < limit;  // not if a colour is too far off for a whole number
            if constexpr (differ) {
                counts &= reach >= std::max(std::abs(dx), shrinksHere ? std::abs(dy) : 0);
                if (windows.step > 1) counts &= (reach + dx) % windows.step == 0;
            }
            const Lanes weight = Only(counts, largeWeights ? LargeWeight(place) : LookUp(weights, place));
            sum += weight;
            sumR += r * weight, sumG += g * weight, sumB += b * weight;
        }
    }
    Store(sums.colors.r, sumR), Store(sums.colors.g, sumG), Store(sums.colors.b, sumB);
    Store(sums.weights, sum);
}

void AddUp(const Windows& windows, const RangeWeights& weights, WindowSums& sums) {
    const bool large = weights.limit <= kLargeWeights;
    if (windows.differ)
        large ? AddUp<true, true>(windows, weights, sums) : AddUp<false, true>(windows, weights, sums);
    else
        large ? AddUp<true, false>(windows, weights, sums) : AddUp<false, false>(windows, weights, sums);
}
