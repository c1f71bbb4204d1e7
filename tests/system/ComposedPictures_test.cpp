#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"

// What photographers see of a series of exposures: one picture with the light of all, whatever camera and sensitivity
// it was taken with.

namespace {

constexpr size_t kDark = 8, kBright = 3;  // patches
using Patches = std::array<std::array<int, 3>, 12>;

// No exposure has room for all of it.
Light Scene(float x, float y) {
    const Light light = PatchesScene()(x, y);
    return light == Light{1, 1, 1} ? Light{6, 6, 6} : light;
}

struct Taken {
    const char* name;
    uint32_t dataFormat = 37;
    float iso = 100, sensorISO = 100;
    bool low = false;
    uint16_t cameraType = 0;
    uint16_t missing = 0;  // frame
    friend std::ostream& operator<<(std::ostream& out, const Taken& t) { return out << t.name; }
};

class Camera {
public:
    explicit Camera(const Taken& taken) : m_Stages(taken.dataFormat, taken.low, taken.cameraType), user(m_Stages.user) {
        user.camera.captureISO = taken.iso;
        user.camera.sensorISO = taken.sensorISO;
        const auto& version = user.camera.header.processVersion;
        user.record.ullProcessVersion = ProcessVersion(version[0], version[1], version[2], version[3]);
    }
    // Frame 1 is exposed for 4 times as long as its scene needs, each of the others for an eighth of the one before.
    void Expose(float frame, float noise) {
        user.camera.exposureTime = 16000 / std::pow(8.f, frame - 1);
        m_Stages.Photograph(Scene, noise);
    }
    // Makes a patch of the last frame brighter.
    void Spoil(size_t patch) {
        const SyntheticCamera& camera = user.camera;
        const SyntheticCamera::Area& area = camera.active;
        const size_t scale = camera.lowResolution ? 1 : 2, samples = 2 + scale * scale;
        const size_t cols = static_cast<size_t>(camera.columns) / scale;
        for (size_t i = 0; i < user.raw.size(); ++i) {
            const auto x = static_cast<int>(i / samples % cols * scale),
                       y = static_cast<int>(i / samples / cols * scale);
            const int column = 4 * (x - area.left) / (area.right + 1 - area.left);
            const int row = 3 * (y - area.top) / (area.bottom + 1 - area.top);
            if (column == static_cast<int>(patch % 4) && row == static_cast<int>(patch / 4))
                user.raw[i] += user.raw[i] - camera.blackLevel;
        }
    }
    Patches Develop() {
        user.SendOnly({});
        EXPECT_EQ(user.Develop(MODE_OUTPUT_8), 0);
        size_t cols = user.record.usWidth, rows = user.record.usHeight;
        const size_t factor = user.camera.captureISO >= 1600 ? 3 : user.camera.captureISO >= 800 ? 2 : 1;
        cols /= factor, rows /= factor;
        const size_t line = (3 * cols + 3) / 4 * 4;
        Patches patches = {};
        EXPECT_EQ(user.output.size(), line * rows);
        if (user.output.size() != line * rows) return patches;
        for (size_t i = 0; i < patches.size(); ++i) {
            const uint8_t* pixel = &user.output[(2 * (i / 4) + 1) * rows / 6 * line + (2 * (i % 4) + 1) * cols / 8 * 3];
            patches[i] = {pixel[2], pixel[1], pixel[0]};
        }
        return patches;
    }

private:
    RealStages m_Stages;

public:
    EngineUser& user;
};

class ComposedPictures : public testing::TestWithParam<Taken> {};
INSTANTIATE_TEST_SUITE_P(, ComposedPictures,
                         testing::Values(Taken{"First"}, Taken{"FirstISO400", 37, 400, 200},
                                         Taken{"FirstISO1600", 37, 1600, 800}, Taken{"Older", 37, 200, 200, false, 22},
                                         Taken{"Low", 37, 400, 400, true}, Taken{"Second", 39},
                                         Taken{"SecondISO800", 39, 800, 400}, Taken{"Cropped", 41, 400, 400},
                                         Taken{.name = "WithoutTheMiddle", .missing = 2}),
                         [](const auto& taken) { return taken.param.name; });

TEST_P(ComposedPictures, HaveTheLightOfAllFrames) {
    // Short enough for the lights, and without the noise that this brings: a frame from which the scene can be known.
    static const Patches truth = [] {
        Camera camera({"Truth"});
        camera.Expose(3, 0);
        EXPECT_EQ(camera.user.Compose(1, 1, camera.user.camera.exposureTime), 2);
        const Patches patches = camera.Develop();
        for (size_t i = 0; i < patches.size(); ++i) {
            const Light light = Scene((static_cast<float>(i % 4) + 0.5f) / 4, (static_cast<float>(i / 4) + 0.5f) / 3);
            for (size_t c = 0; c < 3; ++c)
                EXPECT_EQ(light[c] > light[(c + 1) % 3], patches[i][c] > patches[i][(c + 1) % 3] + 2) << i;
        }
        return patches;
    }();
    Camera camera(GetParam());
    for (uint16_t frame = 1; frame <= 3; ++frame) {
        if (frame == GetParam().missing) continue;
        camera.Expose(frame, 0.5f);
        camera.Spoil(frame == 3 ? kDark : kBright);  // nobody should look for shadows here, or for lights there
        EXPECT_EQ(camera.user.Compose(frame, 3, 16000), frame == 3 ? 2 : 0);
    }
    const Patches patches = camera.Develop();
    for (size_t i = 0; i < patches.size(); ++i) {
        SCOPED_TRACE(i);
        for (size_t c = 0; c < 3; ++c) EXPECT_NEAR(patches[i][c], truth[i][c], 4);
    }
}

// Whenever the photographer stops a frame, it can come again, and nothing of it is left from before. Nor is anything of
// the single frames that the window shows until all are in.
TEST(Series, BecomesTheSameWhateverComesBetween) {
    enum Between { Nothing, Cancels, Looks };
    for (uint32_t dataFormat : {37u, 39u}) {
        std::vector<uint8_t> pictures[3];
        for (Between between : {Nothing, Cancels, Looks}) {
            Camera camera({"", dataFormat});
            int cancelled = 0;
            for (uint16_t frame : {1, 2}) {
                camera.Expose(frame, 1);
                int answer = 1;
                for (int report = 0; answer == 1; ++report) {
                    EngineUser::sm_Cancel = [&, left = report]() mutable { return between == Cancels && left-- == 0; };
                    answer = camera.user.Compose(frame, 2, 16000);
                    cancelled += answer == 1;
                }
                EngineUser::sm_Cancel = nullptr;
                EXPECT_EQ(answer, frame == 2 ? 2 : 0);
                if (between == Looks) camera.Develop();
            }
            EXPECT_EQ(cancelled > 8, between == Cancels);
            camera.Develop();
            pictures[between] = camera.user.output;
        }
        EXPECT_TRUE(pictures[Nothing] == pictures[Cancels]);
        EXPECT_TRUE(pictures[Nothing] == pictures[Looks]);
    }
}

// What was developed before the frame came would be found again.
TEST(Series, ShowsEachFrameAsItComes) {
    for (uint32_t dataFormat : {37u, 39u}) {
        std::vector<uint8_t> second[2];
        for (bool showsFirst : {false, true}) {
            Camera camera({"", dataFormat});
            for (uint16_t frame : {1, 2}) {
                camera.Expose(frame, 0);
                EXPECT_EQ(camera.user.Compose(frame, 3, 16000), 0);
                if (frame == 2 || showsFirst) {
                    EXPECT_EQ(camera.user.Develop(MODE_PREVIEW), 0);
                }
            }
            second[showsFirst] = camera.user.output;
        }
        EXPECT_TRUE(second[0] == second[1]);
    }
}

// Also when the shortest exposure has far more weight than the longest.
TEST(Series, ComesBackFromItsFiles) {
    for (uint32_t dataFormat : {37u, 39u}) {
        for (float stops : {4.f, 5.f}) {
            SCOPED_TRACE(testing::Message() << "format " << dataFormat << ", " << stops << " stops apart");
            TempFolder folder;
            std::string path = folder.Path("series");
            Camera camera({"", dataFormat});
            EngineUser& user = camera.user;
            user.record.pPreliminaryPath = path.data();
            for (uint16_t frame : {1, 2, 3}) {
                camera.Expose(1 + static_cast<float>(frame - 1) * stops / 3, 1);
                ASSERT_EQ(user.Compose(frame, 3, 16000, MODE_PRELIMINARY_FILES), frame == 3 ? 2 : 0);
            }
            camera.Develop();
            const std::vector<uint8_t> composed = user.output;
            user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, nullptr);
            EXPECT_EQ(user.Compose(1, 3, 16000), 2);
            camera.Develop();
            EXPECT_TRUE(user.output == composed);
        }
    }
}

}  // namespace
