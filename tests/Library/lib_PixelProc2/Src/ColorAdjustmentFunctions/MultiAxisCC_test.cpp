/*
 * Checks the correction of hues, which divides the colour circle into 20 sectors and applies a
 * matrix to each. Tables of turns and gains are handed over as a calibration, and the results are
 * compared with the plain version in PlainMultiAxis.h or with colours computed directly. Further
 * tests apply the sectors singly, feed greys and infinite values, and use 16-bit pixels.
 */
#include "Library/lib_PixelProc2/Src/ColorAdjustmentFunctions/MultiAxisCC.h"

#include <gtest/gtest.h>

#include "PlainMultiAxis.h"
#include "tests/kit/Calibration.h"
#include "tests/kit/Pictures.h"

namespace {

// Turns in degrees, then gains, at 21 edges 18 degrees apart. The last edge is the first one again
// at 360 degrees, so both hold the same values.
const plain::HueEdges kBuiltIn = {
    {0, 0, 0, 0, 0, 0, 5, -6, -3, 5, 0, 0, -4, -6, -6, 0, 5, 5.5f, 5, 0, 0},
    {1, 1, 1, 1, 1, 1, 1, 1, 1, 1.1f, 1, 1, 1.3f, 1.4f, 1.4f, 1, 1.4f, 1.4f, 1.3f, 1.2f, 1}};

// The table "MultiAxisTable_Vivid".
Calibration TableOf(const plain::HueEdges& edges) {
    std::vector<float> table(2 * 5 * 21, NAN);  // only the first row of each half counts
    std::copy_n(edges.turn.begin(), 21, table.begin());
    // The gains form the second half, which starts after five rows of 21, at element 105.
    std::copy_n(edges.gain.begin(), 21, table.begin() + 5 * 21);
    Calibration camera;
    camera.Put<float>("MultiAxisTable_Vivid", {2, 5, 21}, table);
    return camera;
}

void ExpectNear(const FPixelClassFlt32RGB& a, const FPixelClassFlt32RGB& b, const std::string& what) {
    // Relative to the whole pixel and not to the channel: a channel near zero can be the
    // difference of large products and carries their rounding error.
    const float tolerance = 1e-6f * (std::abs(b.r) + std::abs(b.g) + std::abs(b.b));
    EXPECT_NEAR(a.r, b.r, tolerance) << what;
    EXPECT_NEAR(a.g, b.g, tolerance) << what;
    EXPECT_NEAR(a.b, b.b, tolerance) << what;
}

// Between two edges of the table a colour keeps its share of both.
TEST(MultiAxisCC, HuesTurnAndGainWithTheirNeighbours) {
    plain::HueEdges edges;
    for (int i = 0; i < 21; ++i) {
        // Spreads the turns over -5 to 5 and the gains over 0.7 to 1.5, so that neighbouring edges
        // differ and a mix-up of edges shows.
        edges.turn.push_back(static_cast<float>(i * 7 % 11 - 5));
        edges.gain.push_back(0.7f + 0.1f * static_cast<float>(i * 5 % 9));
    }
    Calibration camera = TableOf(edges);
    for (int i = 0; i < 20; ++i) {
        // Stays off the edges themselves, where rounding could put the pixel into the neighbouring
        // sector.
        for (double share : {0.1, 0.5, 0.9}) {
            double from[2][3], to[2][3];
            plain::ColorOf(18 * i, 1, from[0]);
            plain::ColorOf(18 * i + 18, 1, from[1]);
            plain::ColorOf(18 * i + edges.turn[i], edges.gain[i], to[0]);
            plain::ColorOf(18 * i + 18 + edges.turn[i + 1], edges.gain[i + 1], to[1]);
            auto between = [share](const double(&c)[2][3]) {
                // A sector's matrix is linear, so the same mix of the moved edge colours must come
                // out. The factor 1000 lifts colours around 1 to the level of pixel values.
                auto mix = [&](int k) { return static_cast<float>(1000 * ((1 - share) * c[0][k] + share * c[1][k])); };
                return FPixelClassFlt32RGB{{mix(0), mix(1), mix(2)}};
            };
            Picture<FPixelClassFlt32RGB> pixel(1, 1);
            *pixel.begin() = between(from);
            MultiAxisCC(pixel, "Vivid", camera);
            ExpectNear(*pixel.begin(), between(to), "sector " + std::to_string(i));
        }
    }
}

// A missing table is replaced, and so is a damaged one.
TEST(MultiAxisCC, LargePicturesAndTheBuiltInTable) {
    const auto matrices = plain::HueMatrices(kBuiltIn);
    // Turns that are all NaN count as damage, so the built-in table is expected although a table
    // with this name exists.
    Calibration camera = TableOf({std::vector<float>(21, NAN), std::vector<float>(21, 1)});
    auto picture = Paint<FPixelClassFlt32RGB>(301, 67, Noise(-200, 16000));
    const auto before = Paint<FPixelClassFlt32RGB>(301, 67, Noise(-200, 16000));
    MultiAxisCC(picture, "Vivid", camera);
    for (size_t i = 0; i < picture.Count(); ++i) {
        FPixelClassFlt32RGB expected = before.begin()[i];
        plain::CorrectHue(expected, matrices);
        ExpectNear(picture.begin()[i], expected, "pixel " + std::to_string(i));
    }
}

// One after the other, the sectors add the whole correction to what is there.
TEST(MultiAxisCC, OneSectorAtATime) {
    Calibration camera;
    const auto matrices = MultiAxisMatrices("Vivid", camera);
    // Every ninth column is a grey of 100.75, the others are noise. Both pictures below need the
    // same numbers, since one is corrected whole and the other by sectors.
    auto show = [noise = Noise(10, 16000)](int x, int, int) mutable { return x % 9 ? noise() : 100.75; };
    const auto source = Paint<FPixelClassFlt32RGB>(40, 30, show), whole = Paint<FPixelClassFlt32RGB>(40, 30, show);
    MultiAxisCC(whole, "Vivid", camera);
    // The target starts at 500 so that adding to a pixel can be told from replacing it.
    const auto target = Paint<FPixelClassFlt32RGB>(40, 30, Flat{500});
    int touched = 0;
    for (int sector = 0; sector < 20; ++sector) {
        ApplyMatrx(source, target, matrices[static_cast<size_t>(sector)], sector);
        const auto count = std::count_if(target.begin(), target.end(), [](const auto& p) { return p.r != 500; });
        // Each sector has to reach pixels that no earlier one did.
        EXPECT_GT(count, touched);
        touched = static_cast<int>(count);
    }
    for (size_t i = 0; i < whole.Count(); ++i) {
        FPixelClassFlt32RGB expected = whole.begin()[i];
        // i % 40 is the column. Coloured pixels are added to the 500 already there; greys replace
        // it, as they would otherwise be added once per sector.
        if (i % 40 % 9) expected = FColorFloat32(expected) + FColorFloat32(500);
        ExpectNear(target.begin()[i], expected, std::to_string(i));
    }
    EXPECT_EQ(target.begin()->g, 100);  // a grey, which goes over as it is
}

TEST(MultiAxisCC, GreysAreCutToWholeNumbersAndBrokenPixelsStay) {
    const float inf = INFINITY;
    // Greys lose their fraction toward zero and wrap to 16 bits: 40000 - 65536 = -25536. Values
    // such as 1e20 or infinity come back unchanged.
    const FPixelClassFlt32RGB cases[][2] = {{{{100.75f, 100.75f, 100.75f}}, {{100, 100, 100}}},
                                            {{{-3.5f, -3.5f, -3.5f}}, {{-3, -3, -3}}},
                                            {{{40000, 40000, 40000}}, {{-25536, -25536, -25536}}},
                                            {{{1e20f, 1e20f, 1e20f}}, {{1e20f, 1e20f, 1e20f}}},
                                            {{{inf, 2, 3}}, {{inf, 2, 3}}},
                                            {{{inf, inf, inf}}, {{inf, inf, inf}}}};
    // This table moves every hue, so a pixel wrongly treated as coloured would not keep its value.
    Calibration camera = TableOf({std::vector<float>(21, 3), std::vector<float>(21, 2)});
    for (const auto& [before, after] : cases) {
        Picture<FPixelClassFlt32RGB> pixel(1, 1);
        *pixel.begin() = before;
        MultiAxisCC(pixel, "Vivid", camera);
        EXPECT_EQ(FColorFloat32(*pixel.begin()), FColorFloat32(after)) << before.r;
    }
}

// Here the built-in table has one gain less.
TEST(MultiAxisCC, WholeNumbers) {
    plain::HueEdges edges = kBuiltIn;
    // 1 instead of 1.1 at the edge of 9 * 18 = 162 degrees.
    edges.gain[9] = 1;
    const auto matrices = plain::HueMatrices(edges);
    auto picture = Paint<FPixelClass48SRGB>(50, 40, Noise(-32768, 32767));
    const auto before = Paint<FPixelClass48SRGB>(50, 40, Noise(-32768, 32767));
    MultiAxisCC(picture);
    for (size_t i = 0; i < picture.Count(); ++i) {
        FPixelClassFlt32RGB expected;
        expected = FColorFloat32(FColorInt(before.begin()[i]));
        plain::CorrectHue(expected, matrices);
        const FPixelClass48SRGB& pixel = picture.begin()[i];
        // The correction can leave the 16-bit range, so the expected value is limited first; the
        // tolerance of 1 allows for either cutting or rounding.
        EXPECT_NEAR(pixel.r, std::clamp(expected.r, -32768.f, 32767.f), 1);
        EXPECT_NEAR(pixel.g, std::clamp(expected.g, -32768.f, 32767.f), 1);
        EXPECT_NEAR(pixel.b, std::clamp(expected.b, -32768.f, 32767.f), 1);
    }
}

}  // namespace
