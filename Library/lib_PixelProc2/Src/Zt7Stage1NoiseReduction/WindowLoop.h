// WindowSums.cpp reads this once for each number of lanes, after it has said what they can do.

// Has a copy of the windows, so that the compiler needn't read them again after every store.
template <class Weigh, bool differ>
void AddUp(const Windows windows, const RangeWeights& weights, WindowSums& sums) {
    const Weigh weigh(weights);
    const Lanes centerR = Load(windows.r), centerG = Load(windows.g), centerB = Load(windows.b);
    const Lanes factorR = Load(sums.factors.r), factorG = Load(sums.factors.g), factorB = Load(sums.factors.b);
    const Lanes limit = All(weights.limit);
    const Wholes reach = differ ? LoadWholes(sums.reach) : Wholes{};
    const int side = windows.side, step = differ ? 1 : windows.step;
    const int64_t top = windows.up * windows.line;
    const float *rowR = windows.r - top, *rowG = windows.g - top, *rowB = windows.b - top;
    auto placeOf = [&](int64_t pixel) {
        const Lanes apartR = centerR - Load(rowR + pixel), apartG = centerG - Load(rowG + pixel),
                    apartB = centerB - Load(rowB + pixel);
        return factorR * (apartR * apartR) + factorG * (apartG * apartG) + factorB * (apartB * apartB) + 0.5f;
    };

    // The places of weights are worked out a row ahead. If each weight had to wait for its own, the processor could not
    // look far enough ahead to stay busy.
    WindowSums::Places *const places = sums.places.data(), *at = places;
    for (int dx = -side; dx <= side; dx += step) Store((at++)->v, placeOf(dx));
    Lanes sumR{}, sumG{}, sumB{}, sum{};
    for (int dy = -windows.up; dy <= windows.down; ++dy) {
        const int64_t next = dy < windows.down ? windows.line : 0;
        const bool shrinksHere =
            windows.shrinks == Shrinks::AllRound || (windows.shrinks == Shrinks::SidewaysAndUp && dy < 0);
        at = places;
        for (int dx = -side; dx <= side; dx += step, ++at) {
            const Lanes place = Load(at->v);
            Store(at->v, placeOf(next + dx));
            Wholes counts = place < limit;  // not if a colour is too far off for a whole number
            if constexpr (differ) {
                counts &= reach >= std::max(std::abs(dx), shrinksHere ? std::abs(dy) : 0);
                if (windows.step > 1) counts &= (reach + dx) % windows.step == 0;
            }
            const Lanes weight = Only(counts, weigh(place));
            sum += weight;
            sumR += Load(rowR + dx) * weight, sumG += Load(rowG + dx) * weight, sumB += Load(rowB + dx) * weight;
        }
        rowR += windows.line, rowG += windows.line, rowB += windows.line;
    }
    Store(sums.colors.r, sumR), Store(sums.colors.g, sumG), Store(sums.colors.b, sumB);
    Store(sums.weights, sum);
}

void AddUp(const Windows& windows, const RangeWeights& weights, WindowSums& sums) {
    if (weights.limit <= FewWeights::kMost)
        windows.differ ? AddUp<FewWeights, true>(windows, weights, sums)
                       : AddUp<FewWeights, false>(windows, weights, sums);
    else
        windows.differ ? AddUp<AllWeights, true>(windows, weights, sums)
                       : AddUp<AllWeights, false>(windows, weights, sums);
}
