/*
 * Checks the networks that refine an enlarged picture, from the choice of a network to finished
 * strips of the output. Random weights are compared with a plain calculation for each pixel, and
 * the stored networks are tried on noise and on a photograph. The refinement works in place on a
 * plane of luma, so the tests keep a copy or start again from the unrefined plane.
 */
#include "Library/lib_PixelProc2/Src/SRCNN/ResampleOutputBySRCNN.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "tests/kit/Pictures.h"
#include "tools/upscaler/Photographs.h"
#include "tools/upscaler/Training.h"

using namespace FPixelProc2;

namespace {

// What the network makes of one pixel.
double Convolve(const SRCNN& net, const SRCNNPlane<float>& plane, int x, int y, int max) {
    // Biases are scaled by max because they belong to samples from 0 to 1, while the plane holds 0
    // to max.
    double result = max * net.bias3;
    for (int k = 0; k < 9; ++k) {
        double first[16];
        for (int i = 0; i < 16; ++i) {
            first[i] = max * net.bias1[i];
            for (int l = 0; l < 9; ++l) {
                // Here k is the place within the last layer's 3 x 3 window and l the place within
                // the first layer's. Together they reach two pixels each way, so callers must stay
                // at least two pixels from the edge.
                first[i] += net.weights1[i][l] * plane[y + k / 3 + l / 3 - 2][x + k % 3 + l % 3 - 2];
            }
            // Negative results are cut to 0 after the first and second layers, but the last layer
            // is just clamped to the sample range.
            first[i] = std::max(first[i], 0.0);
        }
        for (int j = 0; j < 8; ++j) {
            // The middle layer works on one position at a time and mixes the 16 first results into
            // 8.
            double second = max * net.bias2[j];
            for (int i = 0; i < 16; ++i) second += net.weights2[j][i] * first[i];
            result += net.weights3[j][k] * std::max(second, 0.0);
        }
    }
    return std::clamp<double>(result, 0, max);
}

// At the edges, where networks work.
double ErrorOf(const Luma& luma, const Enlarged& picture) {
    double sum = 0;
    for (size_t i = 0; i < luma.values.size(); ++i) {
        // Sums squared differences where the mask is 0. The result is a sum, not a mean, so two
        // errors can be compared only under the same mask.
        if (picture.mask.values[i] == 0) sum += std::pow(luma.values[i] - picture.original.values[i], 2);
    }
    return sum;
}

TEST(Train, RefusesToLearnFromNothing) { EXPECT_THROW(Train({}), std::runtime_error); }

}  // namespace

TEST(ResampleOutputBySRCNN, TheEnlargementChoosesTheNetwork) {
    const struct {
        float factor;
        int model;
    } cases[] = {{0.5f, 0}, {1, 0},     {1.079f, 0}, {1.08f, 1}, {1.15f, 1},  {1.16f, 2},
                 {1.3f, 3}, {1.45f, 4}, {2, 8},      {3, 16},    {3.99f, 24}, {9, 24}};
    // Factors up to 1 stay with network 0 and large ones with 24. The pairs 1.079 and 1.08, and
    // 1.15 and 1.16, lie on either side of a change.
    for (const auto& c : cases) EXPECT_EQ(SRCNN_modelFor(c.factor), c.model) << c.factor;
}

TEST(ResampleOutputBySRCNN, NetworksWorkAtEdgesAndAcrossTiles) {
    SRCNN net;
    // Fills the whole network with noise as one row of floats, which requires that the structure
    // holds nothing else.
    Paint(reinterpret_cast<float*>(&net), sizeof net / sizeof(float), 1, Noise(-0.2, 0.3));
    SRCNNPlane<float> plane(270, 259);
    Paint(plane.values.data(), plane.cols, plane.rows, Noise(0, 255));
    SRCNNPlane<float> refined = plane, flat = plane;
    SRCNN_subimage(net, refined, 255, 0);
    // The last argument decides how much contrast a pixel needs to be refined: 0 lets all inner
    // pixels through, and 100000 is out of reach for samples up to 255.
    SRCNN_subimage(net, flat, 255, 100000);
    EXPECT_EQ(flat.values, plane.values);
    for (int y = 0; y < plane.rows; ++y) {
        for (int x = 0; x < plane.cols; ++x) {
            // Three pixels along each edge keep their old value, one more than the windows would
            // need.
            const bool isInside = std::min({x, y, plane.cols - 1 - x, plane.rows - 1 - y}) >= 3;
            ASSERT_NEAR(refined[y][x], isInside ? Convolve(net, plane, x, y, 255) : plane[y][x], 0.01) << x << ' ' << y;
        }
    }
}

TEST(ResampleOutputBySRCNN, TheFirstNetworkHandsLumaOn) {
    const SRCNN& net = SRCNN_loadmodel(0);
    // Exact values from the start, the end of a row and the last bias show that the weights were
    // read into the right places.
    EXPECT_EQ(net.bias1[0], 0.0041926606f);
    EXPECT_EQ(net.weights1[0][8], -0.08598354f);
    EXPECT_EQ(net.bias3, -0.014972209f);
    SRCNNPlane<float> plane(30, 20);
    Paint(plane.values.data(), plane.cols, plane.rows, Noise(0, 65535));
    const SRCNNPlane<float> before = plane;
    SRCNN_subimage(net, plane, 65535, 0);
    // Passing samples through the layers costs a little accuracy, so 0.02 of 65535 is allowed.
    for (size_t i = 0; i < plane.values.size(); ++i) ASSERT_NEAR(plane.values[i], before.values[i], 0.02) << i;
}

// The others add detail to a photograph from which none of them has learned (CC0, by Clemens Engelhardt).
TEST(ResampleOutputBySRCNN, NetworksComeCloserToAPhotographThanTheBicubicFilter) {
    const Luma original = ReadPhotograph(PHOTOGRAPH_FOLDER, "dandelion.png")[1].whole;
    for (int model = 1; model < 25; ++model) {
        // Each network is tried at its own step of an eighth: network 8 doubles the size and
        // network 24 makes it fourfold.
        const float factor = 1 + static_cast<float>(model) / 8;
        const Enlarged picture = ReduceAndEnlarge(original, factor, Reduction::AreaMean);
        Luma refined = picture.luma;
        SRCNN_subimage(SRCNN_loadmodel(model), refined, 65535, 32768);
        // Being slightly better is not enough: the squared error must fall by more than 7 percent.
        EXPECT_LT(ErrorOf(refined, picture), 0.93 * ErrorOf(picture.luma, picture)) << factor;
    }
}

TEST(ResampleOutputBySRCNN, EnlargesWithoutSeams) {
    const auto show = [](int x, int y, int channel) {
        // A slanted edge between a flat color of 60000, 51000 and 42000 and a slope shared by all
        // channels.
        return 3 * x > y + 25 ? 60000.0 - 9000 * channel : 2000.0 + 500 * x + 300 * y;
    };
    const auto source = Paint<FPixelClass48RGB>(40, 34, show);
    const Picture<FPixelClass48RGB> whole(70, 59), strip(70, 20);
    ResampleOutputBySRCNN(whole, source, 0, FPixmap::RGB48);
    // The strips start at the top, in the middle and at 39, where 20 rows just reach the end of
    // 59. Three rows at each end of a strip are not compared.
    for (int firstRow : {0, 10, 39}) {
        ResampleOutputBySRCNN(strip, source, firstRow, FPixmap::RGB48);
        for (int y = 3; y < 17; ++y) {
            for (int x = 0; x < 70; ++x) {
                ASSERT_EQ(FColorInt(*strip.PixelAt(x, y)), FColorInt(*whole.PixelAt(x, firstRow + y))) << x << ' ' << y;
            }
        }
    }
    const FColorInt slope = *whole.PixelAt(10, 50), flat = *whole.PixelAt(60, 20);
    // Width grows by 1.75, so column 10 lies at 10.5 / 1.75 - 0.5 = 5.5 in the source, and row 50
    // at 28.36.
    EXPECT_NEAR(slope.r, 2000 + 500 * 5.5 + 300 * 28.36, 60);
    EXPECT_NEAR(flat.r, 60000, 4);
    EXPECT_NEAR(flat.b, 42000, 4);

    const auto small = Paint<FPixelClass48RGB>(20, 10, Flat{200});
    const Picture<FPixelClass48RGB> display(30, 15);
    // With this format the samples run to 255 although they are stored in 16 bits; the last pixel
    // must still come out as 200.
    ResampleOutputBySRCNN(display, small, 0, FPixmap::RGB24);
    EXPECT_EQ(FColorInt(*display.PixelAt(29, 14)), FColorInt(200));
}
