/*
 * Checks which surface size class is chosen for a demand in megabytes, depending on the sensor
 * profile and on which classes are still available.
 */
#include "Qel_Zt7_DLL/SurfaceManagement.h"

#include <gtest/gtest.h>

TEST(SurfaceManagement, AsksForTheSmallestClassThatIsLeft) {
    // An unknown class is still chosen, a gone one is passed over: 180 megabytes give class 5, or
    // class 4 once the fifth is gone.
    constexpr int8_t unknown = -1, gone = 0;
    struct {
        const SensorProfile& profile;
        uint32_t megabytes;
        int8_t fifth, second;
        int sizeClass;
    } const cases[] = {
        {kPellionProfile, 31, unknown, unknown, 10}, {kPellionProfile, 32, unknown, unknown, 6},
        {kPellionProfile, 180, 1, unknown, 5},       {kPellionProfile, 180, gone, unknown, 4},
        {kPellionProfile, 192, unknown, unknown, 3}, {kPellionProfile, 250, unknown, 1, 2},
        {kPellionProfile, 250, unknown, gone, 1},    {kPellionProfile, 251, unknown, unknown, 1},
        {kCorvelProfile, 270, unknown, unknown, 2},  {kCorvelProfile, 271, unknown, unknown, 1},
        {kCorvelProfile, 421, unknown, unknown, -1},
    };
    for (const auto& c : cases) {
        // Class n sits at index n - 1. Lower classes hold more, and a demand beyond class 1 gives
        // -1.
        const int8_t available[10] = {1, c.second, 1, 1, c.fifth, 1, 1, 1, 1, 1};
        EXPECT_EQ(SurfaceManagement(c.profile).getSurfaceSizeNumber(c.megabytes, available), c.sizeClass)
            << c.megabytes;
    }
}
