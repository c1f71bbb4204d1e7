#include "Library/lib_PixelProc2/Src/Parameters/SpatialGains.h"

#include <gtest/gtest.h>

#include "tests/Library/lib_PixelProc2/Src/Parameters/GainGrids.h"

namespace {

// The channels' gains lie 1000 apart.
void PutGains(Calibration& camera, const std::string& list, double red) {
    PutGains(camera, list, red, red + 1000, red + 2000);
}
void ExpectGains(std::optional<SpatialGains> gains, double red) {
    ASSERT_TRUE(gains);
    for (int channel = 0; channel < 3; ++channel) {
        const float* row = (*gains)[channel].GetRowPtr(0);
        EXPECT_NEAR(row[0], red + 1000 * channel, 2e-3);
        EXPECT_NEAR(row[1], red + 1000 * channel + 5, 2e-3);
    }
}

// A lens is told by the angle of its chief ray: gains of three reference lenses (100, 200, 300 here) and four apertures
// (10, 20, 30, 40 more) are mixed.
TEST(SpatialGains, FollowLensAndAperture) {
    struct {
        float fstop, angle;
        double expected;
    } cases[] = {
        {8, 8.78f, 200 + 40},          // the lens in the middle
        {2.8f, 8.78f, 200 + 30},       // a stored aperture
        {4, 8.78f, 200 + 31.453},      // between apertures, by their squares
        {4, 5, 131.801 + 31.453},      // a wider lens
        {4, 12, 263.014 + 31.453},     // a longer one
        {1.8f, 12, 226.878 + 16.275},  // at a wide aperture always against the wider lens
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "f/" << c.fstop << " " << c.angle);
        Calibration camera;
        camera.Put<float>("ChiefRayAngle", {c.angle});
        double gain = 0;
        for (const char* lens : {"_30", "_50", "_85"}) {
            gain += 100;
            double more = 0;
            for (const char* stop : {"1.4", "2.0", "2.8", "8.0"})
                PutGains(camera, std::string("SpatialGainsProps_") + stop + lens, gain + (more += 10));
        }
        ExpectGains(GenerateSpatialGainTables(camera, c.fstop), c.expected);
    }
}

// Other cameras have grids for a list of apertures, focused at infinity and, with 100 more here, as near as can be.
TEST(SpatialGains, FollowFocusAndAperture) {
    struct {
        std::vector<float> stops;
        float fstop;
        uint16_t focus;
        double expected;
    } cases[] = {
        {{2, 4, 8}, 1.4f, 0, 0.5}, {{2, 4, 8}, 4, 0, 1.5},
        {{2, 4, 8}, 4, 31, 101.5}, {{2, 4, 8}, 5, 0, 1.9},  // by their reciprocals
        {{2, 4, 8}, 16, 0, 3},                              // beyond the list it goes on like that
        {{2, 4, 8}, 2, 62, 100.5},                          // no lens is focused nearer than that
        {{4}, 8, 0, 0.5},          {{4, 4}, 8, 0, 0.5},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "f/" << c.fstop << " of " << c.stops.size() << ", " << c.focus);
        Calibration camera;
        camera.Put("SpatialGain_Fstop", c.stops).Put<uint16_t>("ScaleENC", {c.focus});
        for (size_t i = 0; i < c.stops.size(); ++i) {
            const std::string list = "SpatialGainsProps_" + std::to_string(i) + "_";
            PutGains(camera, list + "INF", 0.5 + static_cast<double>(i));
            PutGains(camera, list + "MOD", 100.5 + static_cast<double>(i));
        }
        ExpectGains(GenerateSpatialGainTables(camera, c.fstop), c.expected);
    }
}

TEST(SpatialGains, AreWholeOrMissing) {
    auto build = [](int stops, auto&& put) {
        Calibration camera;
        put(camera);
        std::vector<float> list;
        for (int i = 0; i < stops; ++i) {
            list.push_back(static_cast<float>(i + 1));
            for (const char* focus : {"_INF", "_MOD"})
                PutGains(camera, "SpatialGainsProps_" + std::to_string(i) + focus, 1);
        }
        camera.Put("SpatialGain_Fstop", list);
        return GenerateSpatialGainTables(camera, 64).has_value();
    };
    EXPECT_TRUE(build(2, [](Calibration&) {}));
    EXPECT_FALSE(build(0, [](Calibration&) {}));
    EXPECT_FALSE(build(11, [](Calibration&) {}));  // more apertures than there are names
    EXPECT_FALSE(build(2, [](Calibration& camera) { PutGains(camera, "SpatialGainsProps_1_MOD", 1, 0, 1); }));
    EXPECT_FALSE(build(2, [](Calibration& camera) { PutGains(camera, "SpatialGainsProps_1_MOD", 1, 1e39, 1); }));
    EXPECT_FALSE(build(2, [](Calibration& camera) {  // another size than the rest
        camera.Put<uint8_t>("SpatialGainsProps_1_INFCodes", {2, 1}, {0, 0});
    }));
    EXPECT_FALSE(build(2, [](Calibration& camera) {
        camera.Put<uint16_t>("SpatialGainsProps_0_INFCodes", {1, 2}, {0, 0});
    }));

    for (const bool marked : {false, true}) {  // by a list that isn't used here
        Calibration camera;
        camera.Put<float>("ChiefRayAngle", {12});
        for (const char* list : {"2.8_50", "8.0_50", "2.8_85", "8.0_85", marked ? "1.4_30" : "1.4_85"})
            PutGains(camera, std::string("SpatialGainsProps_") + list, 1);
        EXPECT_EQ(GenerateSpatialGainTables(camera, 4).has_value(), marked);
    }
}

}  // namespace
