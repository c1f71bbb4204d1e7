/*
 * Writes small gain files into a temporary folder and checks how they correct the blue plane. The
 * correction picks files by focus, blends them by aperture and multiplies the samples of each 2 x
 * 2 block by four different gains. If a file is missing or malformed, or memory is short, the
 * plane must stay as it was. A last test covers the averaging of the blue plane into the smaller
 * chroma picture.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/BlueMismatch.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

#include "tests/kit/Calibration.h"
#include "tests/kit/Pictures.h"
#include "tests/kit/TempFolder.h"

namespace {

// Files of 2 x 2 gains, one for each sample: `gain` times 1 to 4.
class BlueMismatch : public testing::Test {
protected:
    // The gains come first and the two 16-bit dimensions after them, at the end of the file. A
    // larger `rows` makes the file claim more data than it holds.
    void Write(const char* name, float gain, uint16_t rows = 2) {
        std::ofstream file(folder.Path(name), std::ios::binary);
        const float gains[] = {gain, 2 * gain, 3 * gain, 4 * gain};
        const uint16_t size[] = {rows, 2};
        file.write(reinterpret_cast<const char*>(gains), sizeof gains);
        file.write(reinterpret_cast<const char*>(size), sizeof size);
    }
    // The four samples of a pixel afterwards, all 100 before.
    std::vector<float> Correct(float aperture, uint16_t focus, size_t memorySize = 10000) {
        Calibration camera;
        camera.Put<float>("CaptureAperture", {aperture}).Put<uint16_t>("ScaleENC", {focus});
        auto blue = Paint<FPixelClassFlt32Mono>(15, 9, Flat{100});
        *blue.PixelAt(0, 0) = 14300;
        std::vector<char> block(memorySize);
        MEM_INFO memory(block.data(), block.size());
        BchmissmatchCorrectionUsingBData(blue, camera, memory, 40, folder.Path());
        // Working memory has to be given back in full, also when the correction gives up.
        EXPECT_EQ(memory.m_ullFree, memorySize);
        EXPECT_EQ(*blue.PixelAt(0, 0), 14300);  // a full sample
        EXPECT_EQ(*blue.PixelAt(14, 8), 100);   // no block of its own
        // One sample for each position in a 2 x 2 block. The last is taken from a different block,
        // at odd column 13 and odd row 7, to show that the gains repeat across the plane.
        return {*blue.PixelAt(4, 6), *blue.PixelAt(5, 6), *blue.PixelAt(4, 7), *blue.PixelAt(13, 7)};
    }
    TempFolder folder;
};

TEST_F(BlueMismatch, GainsFollowApertureAndFocus) {
    const char* names[] = {"C40_1", "C40_2", "C40_3", "C40_4", "C40_5", "C40_6"};
    for (int i = 0; i < 6; ++i) Write(names[i], static_cast<float>(i + 1));
    // Files 1 to 3 serve focus 0 and files 4 to 6 focus 31. Gains are linear in 1 / aperture: f/4
    // gives 2 at 0.25 and f/8 gives 3 at 0.125, so f/16 at 0.0625 goes on to 3.5. Wider than
    // f/2.8, the first gain is held, as f/1.4 shows.
    struct {
        float aperture;
        uint16_t focus;
        float gain;
    } cases[] = {{1.4f, 0, 1},
                 {2.8f, 31, 4},
                 {4, 0, 2},
                 {8, 0, 3},
                 {16, 0, 3.5f},
                 {8, 31, 6},
                 {1 / 0.3f, 0, 2 - 0.05f / 0.10714287f}};
    for (const auto& c : cases) {
        const std::vector<float> samples = Correct(c.aperture, c.focus);
        for (int i = 0; i < 4; ++i)
            EXPECT_NEAR(samples[static_cast<size_t>(i)], 100 * c.gain * static_cast<float>(i + 1), 0.01)
                << c.aperture << " " << c.focus;
    }
}

TEST_F(BlueMismatch, WithoutSoundFilesOrMemoryNothingChanges) {
    const std::vector<float> unchanged(4, 100);
    EXPECT_EQ(Correct(2.8f, 0), unchanged);
    Write("C40_1", 2);
    EXPECT_EQ(Correct(2.8f, 0), unchanged);  // the one for near focus is missing
    Write("C40_4", 2, 60000);                // claims more than there is
    EXPECT_EQ(Correct(2.8f, 0), unchanged);
    Write("C40_4", 2);
    // Both files are sound by now, so the 500 bytes of memory are what prevents the correction.
    // The next call differs in nothing but its memory and does change the samples.
    EXPECT_EQ(Correct(2.8f, 0, 500), unchanged);
    EXPECT_NE(Correct(2.8f, 0), unchanged);
}

TEST(AverageBlueAfterGain, IsTheMeanOfFour) {
    auto chroma = Paint<FPixelClassFlt32RGB>(5, 3, Flat{7});
    // Samples are x + 10y, so chroma pixel (3, 2) covers 46, 47, 56 and 57, whose mean is 51.5.
    // Red and green keep their 7.
    const auto blue = Paint<FPixelClassFlt32Mono>(10, 6, Ramp{0, 1, 10});
    AverageBlueAfterGain(chroma, blue);
    EXPECT_EQ(FColorFloat32(*chroma.PixelAt(3, 2)), FColorFloat32(7, 7, 46 + 5.5f));
}

}  // namespace
