/*
 * Checks ShrinkPicture against a slow but plain reference. Random pictures are shrunk, and each
 * colour of each result pixel is compared with the area-weighted mean of the source samples
 * beneath it. Below gives the weight along one axis, and the product of a row's and a column's
 * weight is a sample's share.
 */
#include "cross/ShrinkPicture.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

namespace {

// How much of sample i of `from` lies below sample k of `to`.
double Below(int i, int from, int k, int to) {
    const double length = static_cast<double>(from) / to;
    // The overlap of two intervals, divided by the target sample's length, so the weights for one
    // k add up to 1. From 3 to 2 the length is 1.5, and sample 1 gives (1.5 - 1) / 1.5 = 1/3 to
    // sample 0.
    return std::max(0.0, std::min(i + 1.0, (k + 1) * length) - std::max<double>(i, k * length)) / length;
}

TEST(ShrinkPicture, TakesTheMeanOfWhatLiesBelow) {
    const struct {
        QSize from, to;
    } cases[] = {{{1, 1}, {1, 1}},    {{7, 5}, {7, 5}},    {{6, 4}, {3, 2}}, {{41, 27}, {20, 13}}, {{40, 30}, {39, 29}},
                 {{700, 1}, {31, 1}}, {{1, 700}, {1, 31}}, {{9, 8}, {1, 1}}, {{5, 40}, {5, 7}}};
    std::mt19937 random(1);
    // With 255 the picture is all white, so each mean has to come out as 255.
    for (const int darkest : {0, 255}) {
        std::uniform_int_distribution<> sample(darkest, 255);
        for (const auto& [from, to] : cases) {
            // Two spare bytes end each row, so code that took 3 * width for the distance between
            // rows would drift.
            const int rowBytes = 3 * from.width() + 2;
            std::vector<uint8_t> pixels(static_cast<size_t>(rowBytes * from.height()));
            std::ranges::generate(pixels, [&] { return static_cast<uint8_t>(sample(random)); });
            const QImage picture = ShrinkPicture(pixels.data(), rowBytes, from, to);
            ASSERT_EQ(picture.size(), to);
            for (int i = 0; i < 3 * to.width() * to.height(); ++i) {
                const int x = i / 3 % to.width(), y = i / 3 / to.width();
                double mean = 0;
                for (int row = 0; row < from.height(); ++row) {
                    const double part = Below(row, from.height(), y, to.height());
                    for (int column = 0; part > 0 && column < from.width(); ++column) {
                        mean += part * Below(column, from.width(), x, to.width()) *
                                pixels[row * rowBytes + 3 * column + i % 3];
                    }
                }
                const QRgb pixel = picture.pixel(x, y);
                const int colors[] = {qBlue(pixel), qGreen(pixel), qRed(pixel)};
                // Rounding to the nearest whole number is off by at most 0.5; the rest allows for
                // floating point.
                ASSERT_NEAR(colors[i % 3], mean, 0.501)
                    << from.width() << "x" << from.height() << " at " << x << "," << y;
            }
        }
    }
}

}  // namespace
