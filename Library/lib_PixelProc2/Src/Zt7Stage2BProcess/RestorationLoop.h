// RestorationSums.cpp reads this once for each number of lanes, after it has said what they can do.

void AddUp(const NearColors& near, int x, bool oddRow, RestoredHalf (&halves)[2]) {
    // With one half per round, `a` and `b` are the same object and there are two rounds; with two,
    // a single round does both.
    for (int first = 0; first < 2; first += kHalves) {
        const int last = first + kHalves - 1;
        RestoredHalf &a = halves[first], &b = halves[last];
        // Even and odd pixels see the same 25 samples but lie at different distances from them, so
        // only the kinds and the guides differ.
        const auto &kindsA = kKinds[oddRow][first], &kindsB = kKinds[oddRow][last];
        const Lanes guideR = Join(a.guide.r, b.guide.r), guideG = Join(a.guide.g, b.guide.g),
                    guideB = Join(a.guide.b, b.guide.b);
        const Lanes range = Join(a.range, b.range), inverse = 1 / range;
        Lanes weights{}, luma{}, sumR{}, sumG{}, sumB{};
        for (int y = 0; y < 5; ++y) {
            const float* row[6];
            // Starts two columns to the left, so that the five taps are centred on x. Planes 0 to
            // 2 are compared with the guide, 3 to 5 are summed.
            for (int i = 0; i < 6; ++i) row[i] = near[y][i] + x - 2;
#pragma GCC unroll 5
            for (int i = 0; i < 5; ++i) {
                const Lanes blue = Load(row[2] + i);
                const Lanes difference =
                    Abs(Load(row[0] + i) - guideR) + Abs(Load(row[1] + i) - guideG) + Abs(blue - guideB);
                // difference / range, to the last bit
                const Lanes about = difference * inverse;
                // Multiplies what the first quotient left over by the inverse and adds it.
                const Lanes apart = Fma(Fma(-about, range, difference), inverse, about);
                const int tap = 5 * y + i;
                // Colours equal to the guide keep their full nearness, a difference of one `range`
                // halves it, and three leave a quarter.
                const Lanes weight = Join(a.nearness[kindsA[tap]], b.nearness[kindsB[tap]]) / (apart + 1);
                weights += weight;
                luma += weight * blue;
                sumR += weight * Load(row[3] + i);
                sumG += weight * Load(row[4] + i);
                sumB += weight * Load(row[5] + i);
            }
        }
        // The sums stay undivided; the total weight goes with them.
        Split(weights, a.weights, b.weights);
        Split(luma, a.luma, b.luma);
        Split(sumR, a.color.r, b.color.r), Split(sumG, a.color.g, b.color.g), Split(sumB, a.color.b, b.color.b);
    }
}
