/*
 * Checks the two halves of an edge-aware mean: a map that tells how even the surroundings of a
 * pixel are, and the smoothing that such a map steers. The map is compared with a plain count of
 * the neighbours that stand out from the noise. The smoothing is compared with sweeps over single
 * lines, first along the rows and then, on their result, along the columns.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/LocalMean.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Colors.h"

using Plane = Picture<FPixelClassFlt32Mono>;

TEST(LocalMean, EdgeMapCountsWhatDiffersByMoreThanNoise) {
    const auto noise = FPixelProc2::kChromaNoise * 4.0;
    // In the last two sizes nothing is counted: a window of 11 has no place in 8 x 8 pixels, and a
    // window of 1 has radius 0.
    for (auto [cols, rows, window] : {std::tuple{40, 90, 11}, {9, 14, 5}, {8, 8, 11}, {9, 5, 1}}) {
        const ColorPicture picture = Scene(cols, rows, 25);
        const int radius = window / 2;
        // The count can only give values from 0 to 1, so a 7 that remains shows a pixel that was
        // not written.
        Plane expected(cols, rows), map = Paint<FPixelClassFlt32Mono>(cols, rows, Flat{7});
        // The range isn't symmetric. It goes one row further than a full window fits, and one
        // column less: for 9 x 14 pixels and a window of 5, rows 2 to 12 and columns 2 to 5.
        for (int y = radius; y <= rows - radius && y < rows && radius > 0; ++y)
            for (int x = radius; x <= cols - radius - 2; ++x) {
                const Rgb own = *picture.PixelAt(x, y);
                auto differs = [](float a, float b, const FPixelProc2::NoiseModelOf<double>& model) {
                    // The variance follows from the pixel in the middle, not from the neighbour,
                    // and is kept from going negative.
                    double variance = std::abs(model.c2 * b * b + (model.c1 * b + model.c0));
                    // The 3 is the same threshold that Zt7CreateEdgeMap gets as its last argument.
                    return (a - b) * (a - b) > static_cast<float>(variance) * 3;
                };
                int count = 0;
                for (int row = y - radius; row <= std::min(y + radius, rows - 1); ++row)
                    for (int col = x - radius; col <= x + radius; ++col) {
                        const Rgb other = *picture.PixelAt(col, row);
                        // A neighbour counts once, however many channels differ. The middle pixel
                        // never differs from itself, hence the divisor window * window - 1, which
                        // also holds for windows cut off at the bottom. With 30 of 120 neighbours
                        // differing the map gets 0.75.
                        count += differs(other.r, own.r, noise.r) || differs(other.g, own.g, noise.g) ||
                                 differs(other.b, own.b, noise.b);
                    }
                *expected.PixelAt(x, y) = 1 - static_cast<float>(count) / static_cast<float>(window * window - 1);
            }
        Zt7CreateEdgeMap(map, picture, noise, window, 3);
        EXPECT_TRUE(Same(map, expected));
    }
}

// The mean of a line by what comes from either side.
static std::vector<float> Smooth(const std::vector<float>& line, const std::vector<float>& map) {
    // Needs a line of at least two values, since both ends are added separately below.
    const int last = static_cast<int>(line.size()) - 1;
    std::vector<float> sums[2] = {line, line}, weights[2] = {std::vector<float>(line.size(), 1), weights[0]};
    for (int k = 1; k <= last; ++k)
        for (int side : {0, 1}) {
            // One sweep runs forwards and one backwards. Both take the link from the map at the
            // pixel they arrive at, so a 0 there cuts it off from both sides.
            const int at = side ? last - k : k, from = side ? at + 1 : at - 1;
            const double link = static_cast<double>(map[at]) * 0.9f;
            sums[side][at] = static_cast<float>(sums[side][from] * link) + line[at];
            weights[side][at] = static_cast<float>(weights[side][from] * link) + 1;
        }
    std::vector<float> result;
    for (int k = 1; k < last; ++k)
        result.push_back((sums[0][k] + sums[1][k] - line[k]) / (weights[0][k] + weights[1][k] - 1));
    // At an end only the sweep that arrives there has gathered anything.
    result.insert(result.begin(), sums[1][0] / weights[1][0]);
    result.push_back(sums[0][last] / weights[0][last]);
    return result;
}

TEST(LocalMean, SmoothsRowsAndThenColumns) {
    for (auto [cols, rows] : {std::pair{29, 75}, {8, 3}, {2, 17}}) {
        ColorPicture picture = Scene(cols, rows), expected = Scene(cols, rows);
        const Plane map = Paint<FPixelClassFlt32Mono>(cols, rows, Noise(0, 1));
        // The columns read what the rows have left in the expected picture, so the two passes
        // can't be swapped.
        for (bool down : {false, true})
            for (int line = 0; line < (down ? cols : rows); ++line)
                for (int c = 0; c < 3; ++c) {
                    const int length = down ? rows : cols;
                    std::vector<float> values, weights;
                    // The line is copied out in full before results are written back, so no value
                    // is smoothed from an already smoothed neighbour of the same pass.
                    for (int k = 0; k < length; ++k) {
                        values.push_back(Channel(down ? *expected.PixelAt(line, k) : *expected.PixelAt(k, line), c));
                        weights.push_back(down ? *map.PixelAt(line, k) : *map.PixelAt(k, line));
                    }
                    values = Smooth(values, weights);
                    for (int k = 0; k < length; ++k)
                        Channel(down ? *expected.PixelAt(line, k) : *expected.PixelAt(k, line), c) =
                            values[static_cast<size_t>(k)];
                }
        LocalMean(picture, map, 0.9f);
        EXPECT_TRUE(Same(picture, expected));
    }
}
