/*
 * Checks Zt7PurpleFringeCorr against Correct, a plain model in double precision, and against a
 * smooth picture that must not change. Correct smooths green across the rows, pulls it towards red
 * and blue where the hue is purple, then smooths it down the columns and mixes the result with the
 * input. The passes hand their greens back and forth between two pictures, so their order matters.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/PurpleFringe.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Color/HsvConversion.h"
#include "tests/kit/Pictures.h"

namespace {

using Image = Picture<FPixelClassFlt32RGB>;
constexpr FColorFloat32 kGain = {1.5f, 1, 1.3f};
const FColorMatrix kMatrix(1.8, -0.7, -0.1, -0.2, 1.6, -0.4, 0, -0.6, 1.6);

// The two middle places of an even size both have a distance of 0, which makes the weight
// symmetric. It grows outwards but stays below 0.2: a distance of 1000 gives 0.2 * (1 - exp(-1)),
// about 0.126.
double Weight(int at, int size) {
    const double distance = at < size / 2 ? at - size / 2 + 1 : at - size / 2;
    return 0.2 * (1 - std::exp(-distance * distance / 1e6));
}

// Leaves green alone up to a relative step of 0.05 and mixes in the neighbour fully from 0.06 on.
// For 1000 beside 800 the step is 100 / 1000 = 0.1, so a weight of 0.1 gives (1000 + 80) / 1.1,
// about 982. The 0.01 keeps the divisor positive for black or negative values.
double Smooth(double green, double neighbour, double weight) {
    const double mean = (green + neighbour) / 2, step = std::abs(green - mean) / std::max({0.01, green, mean});
    const double keep = 1 - std::clamp(step - 0.05, 0.0, 0.01) / 0.01;
    return keep * green + (1 - keep) * (green + weight * neighbour) / (weight + 1);
}

// How far green stands out from the mean once balance and matrix are applied; negative where green
// is lacking, as in purple.
double Cast(const FColorFloat32& color) {
    const FColorFloat32 c = kMatrix * (color * kGain);
    return c.g - (c.r + c.g + c.b) / 3.0;
}

// The three passes, each over a copy of the whole picture.
void Correct(Image& image, FRect area) {
    const int cols = image.GetCols(), rows = image.GetRows();
    auto copy = [&](const Image& from) {
        Image to(cols, rows);
        std::copy(from.begin(), from.end(), to.begin());
        return to;
    };
    // The bottom row belongs to the area, unlike the right column, and is held to the last row of
    // the picture.
    auto forArea = [&](auto work) {
        for (int y = area.GetTop(); y <= std::min(area.GetBottom(), rows - 1); ++y)
            for (int x = area.GetLeft(); x < area.GetRight(); ++x) work(x, y);
    };
    // `input` keeps the original for the last pass. `work` is the source of the first pass and
    // takes the green of the second, so no pass reads a neighbour it has already changed.
    Image work = copy(image), input = copy(image);
    forArea([&](int x, int y) {
        // Picks the neighbour towards the middle of the area, which also keeps the index within
        // the picture at both ends.
        const int near = x > area.GetCols() / 2 ? x - 1 : x + 1;
        image.PixelAt(x, y)->g = Smooth(work.PixelAt(x, y)->g, work.PixelAt(near, y)->g, Weight(x, cols));
    });
    forArea([&](int x, int y) {
        const FPixelClassFlt32RGB& p = *image.PixelAt(x, y);
        const double weight = Weight(x, cols), gate = std::max(0.0, weight - 0.12) / 0.08;
        const double change = p.g - work.PixelAt(x, y)->g;
        // The gate opens above a weight of 0.12, so the division never meets a weight of 0. At
        // 0.14 it is 0.25, and the change in green must exceed sqrt(28), about 5.3, to count.
        double pull = gate > 0 ? gate * std::clamp(change * change - 200 * weight, 0.0, 1.0) / (1000 * weight) : 0;
        if (pull > 0) {
            const double hue = RGB2HSV(kMatrix * (FColorFloat32(p) * kGain)).r;
            double all = 0, purple = 0;
            for (int i = 0; i < 7; ++i) {
                // Seven overlapping triangles share out the hue. A hue of 0.4 lies at 2.4, so it
                // gives 0.6 to the third and 0.4 to the fourth, and only the latter counts as
                // purple.
                const double near = 1 - std::min(1.0, 6 * std::abs(i / 6.0 - hue));
                all += near, purple += i > 2 && i < 6 ? near : 0;
            }
            pull *= purple / all;
        }
        work.PixelAt(x, y)->g = (p.g + pull * 0.5 * (p.r + p.b)) / (pull + 1);
    });
    forArea([&](int x, int y) {
        const int near = y > area.GetRows() / 2 ? y - 1 : y + 1;
        FPixelClassFlt32RGB& p = *image.PixelAt(x, y);
        p.g = Smooth(work.PixelAt(x, y)->g, work.PixelAt(x, near)->g, Weight(y, rows));
        const FColorFloat32 old = *input.PixelAt(x, y), now = p;
        const double before = std::pow(Cast(old), 2), after = std::pow(Cast(now), 2);
        // The old colour keeps more weight the smaller its cast was: squares of 100 before and 300
        // after give 0.75. If both are 0, the 0.001 avoids 0 / 0 and the old colour stays.
        const double keep = 1 - before / (after + before + 0.001);
        const FColorFloat32 mixed = old * keep + now * (1 - keep);
        const double level = (mixed.r + mixed.g + mixed.b) * 0.33;
        // Brings the mixture back to the brightness of the input; without a positive level there
        // is nothing to scale, and the input is taken.
        p = level > 0 ? mixed * ((std::max(0.0, (old.r + old.g + old.b) * 0.33) + 5) / (level + 5)) : old;
    });
}

TEST(PurpleFringe, EqualsThePassesOneByOne) {
    // Only far from the middle all of it happens.
    const struct {
        // Near the sides of 2301 columns the weight is about 0.146, enough to open the gate. The
        // 2201 rows give large weights to the vertical pass only, and in 64 by 9 the weights are
        // close to 0.
        int cols, rows;
        FRect area;
    } cases[] = {{2301, 5, {1, 0, 2290, 3}}, {9, 2201, {0, 4, 9, 2201}}, {64, 9, {0, 0, 64, 9}}};
    for (const auto& c : cases) {
        auto image = Paint<FPixelClassFlt32RGB>(c.cols, c.rows, Noise(-50, 9000));
        auto expected = Paint<FPixelClassFlt32RGB>(c.cols, c.rows, Noise(-50, 9000));
        std::vector<uint8_t> block(4 * image.Count() + 128);
        MEM_INFO memory(block.data(), block.size());
        Zt7PurpleFringeCorr(image, kGain, c.area, kMatrix, memory);
        Correct(expected, c.area);
        for (size_t i = 0; i < image.Count(); ++i)
            for (auto channel : {&FPixelClassFlt32RGB::r, &FPixelClassFlt32RGB::g, &FPixelClassFlt32RGB::b})
                ASSERT_NEAR(image.begin()[i].*channel, expected.begin()[i].*channel, 0.02) << i;
    }
}

TEST(PurpleFringe, OnlyStrongEdgesChange) {
    // Neighbours differ by 3, so at the left edge the step is 1.5 / 2501.5, far below 0.05. The
    // area given below reaches beyond the picture on every side.
    auto smooth = [](int x, int, int c) { return 2000 + x * 3 + 500 * c; };
    auto image = Paint<FPixelClassFlt32RGB>(2400, 3, smooth), before = Paint<FPixelClassFlt32RGB>(2400, 3, smooth);
    std::vector<uint8_t> block(4 * image.Count() + 128);
    MEM_INFO memory(block.data(), block.size());
    Zt7PurpleFringeCorr(image, kGain, {-5, -5, 5000, 5000}, kMatrix, memory);
    for (size_t i = 0; i < image.Count(); ++i)
        ASSERT_EQ(FColorFloat32(image.begin()[i]), FColorFloat32(before.begin()[i])) << i;
}

}  // namespace
