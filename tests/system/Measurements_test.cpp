/*
 * Photographs synthetic scenes, lets the engine measure them, and develops again to see whether
 * the measured values suit the picture. A Photograph takes its shot in the constructor and exposes
 * the user and the record by reference, so a test edits the same record that Measure fills and
 * Develop reads. The usual order is Compose where a composition is wanted, a first Develop where
 * something has to be there already, then Measure, then Develop and a look at the samples in
 * user.output. Where SendOnly stands between these steps matters, since it names the fields passed
 * on as changed, often none.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"

// What the engines measure sets the sliders, and the next develop is the better for it.

namespace {

constexpr int kHighISO = 1600, kSmaller = 3;  // the picture is that much smaller then

// A place in the scene, from 0 to 1.
struct Place {
    float x, y;
};
// Centre of the lamp's patch, and in a later test of a dark spot, so one place serves both for
// picking and for checking.
constexpr Place kTinted = {0.3f, 0.4f};

// A wall, and on it a patch of lamp light.
Light LampScene(float x, float y) {
    // The patch reaches from 0.18 to 0.42 across and from 0.25 to 0.55 down. Its light has more
    // red than blue, 0.6 to 0.4, which is why a grey balance taken there has to change the
    // colours.
    const bool tinted = std::abs(x - kTinted.x) < 0.12f && std::abs(y - kTinted.y) < 0.15f;
    return tinted ? Light{0.6f, 0.5f, 0.4f} : Light{0.3f, 0.3f, 0.3f};
}

class Photograph {
public:
    // The camera is set before the shot, as the scene is photographed with these values. The
    // picture's size is noted right after it, because tests later overwrite width and height in
    // the record with those of crops and turned views. From ISO 800 on, places are scaled for a
    // picture a third as wide and high.
    Photograph(uint32_t dataFormat, const Scene& scene, int iso = 100, float stops = 0)
        : stages(dataFormat), user(stages.user), record(user.record), m_Scale(iso >= 800 ? kSmaller : 1) {
        user.camera.captureISO = user.camera.sensorISO = static_cast<float>(iso);
        user.camera.exposure = stops;
        stages.Photograph(scene);
        m_szPicture = FSize(record.usWidth, record.usHeight);
    }

    // Places refer to the whole, unturned picture, whatever crop or orientation the record holds
    // at the time. They are given in pixels of the picture that is really there: at a width of
    // 600, 0.3 becomes 180, or 60 when high ISO makes it three times smaller.
    int Measure(E_SELF_ADJ kind, uint32_t mode, Place place = {}) {
        return user.Measure(kind, mode, static_cast<int>(place.x * m_szPicture.GetCols() / m_Scale),
                            static_cast<int>(place.y * m_szPicture.GetRows() / m_Scale));
    }
    // The record takes over the camera's process version first, so that the composition is made
    // with the version of the shot. One frame of one is also the last frame, for which the tests
    // expect 2.
    int Compose() {
        const auto& version = user.camera.header.processVersion;
        record.ullProcessVersion = ProcessVersion(version[0], version[1], version[2], version[3]);
        return user.Compose(1, 1);
    }
    // Blue, green and red at a place of the whole developed picture, 0 to 255.
    const uint8_t* Develop(Place place) {
        // Undoes the sizes and the turn that a test may have asked for, as the place is looked up
        // in the upright whole picture. The crop stays as it is in the record, so whoever changed
        // it has to put it back before calling this.
        record.usWidth = static_cast<uint16_t>(m_szPicture.GetCols());
        record.usHeight = static_cast<uint16_t>(m_szPicture.GetRows());
        record.usOrientation = 1;
        EXPECT_EQ(user.Develop(MODE_OUTPUT_8), 0);
        const auto cols = static_cast<size_t>(m_szPicture.GetCols() / m_Scale);
        const auto rows = static_cast<size_t>(m_szPicture.GetRows() / m_Scale);
        const auto x = static_cast<size_t>(place.x * cols), y = static_cast<size_t>(place.y * rows);
        // Lines are padded to a multiple of 4 bytes: 101 columns take 303 bytes and occupy 304. A
        // place has to stay below 1, or it falls behind the end of its line or of the picture. The
        // pointer leads into user.output, so its samples must be read before the next develop
        // replaces them.
        return &user.output.at(y * ((3 * cols + 3) / 4 * 4) + 3 * x);
    }

    // Has to be declared before the two references, because members are initialised in this order
    // and both are taken from it.
    RealStages stages;
    EngineUser& user;
    tagAdjustmentParameters& record;

private:
    int m_Scale;
    FSize m_szPicture;
};

struct View {
    const char* name;
    uint32_t mode;
    uint16_t orientation = 1;
    int iso = 100;
    bool cropped = false;
    // GoogleTest prints the parameter of a failed test with this, instead of its raw bytes.
    friend std::ostream& operator<<(std::ostream& out, const View& v) { return out << v.name; }
};

class Pickers : public testing::TestWithParam<View> {};
// The names become parts of the test names, so they have to be unique and made of letters and
// digits alone.
INSTANTIATE_TEST_SUITE_P(
    , Pickers,
    testing::Values(View{"Preview", MODE_PREVIEW}, View{"PreviewTurned", MODE_PREVIEW, 6},
                    View{"PreviewTurnedBackOfHighISO", MODE_PREVIEW_11, 8, kHighISO},
                    View{"CroppedPreview", MODE_PREVIEW, 6, 100, true}, View{"Develop", MODE_DEVELOP, 3},
                    View{"DevelopTurnedOfHighISO", MODE_DEVELOP, 6, kHighISO},
                    View{"CroppedDevelop", MODE_DEVELOP_12, 8, 100, true}, View{"Loupe", MODE_LOUPE, 6},
                    View{"LoupeOfHighISO", MODE_LOUPE_3, 1, kHighISO}, View{"Output", MODE_OUTPUT_8},
                    View{"OutputTurned", MODE_OUTPUT_16, 6},
                    View{"CroppedOutputOfHighISO", MODE_OUTPUT_8_6, 8, kHighISO, true},
                    View{"UpsideDownOutput", MODE_OUTPUT_16_7, 3}, View{"NextStrip", MODE_NEXT_STRIP, 8},
                    View{"QuickDisplay", MODE_QUICK_DISPLAY, 6}, View{"Zoom", MODE_ZOOM},
                    View{"ZoomTurnedOfHighISO", MODE_ZOOM, 6, kHighISO}),
    [](const auto& view) { return view.param.name; });

// Picks the same place of the scene under many modes, crops and turns, and expects the same
// answer. Three kinds of measurement run on one photograph, and the record is set back to what was
// asked between them, so that none starts from the values of the one before.
TEST_P(Pickers, MeetTheirPoint) {
    const View& view = GetParam();
    for (uint32_t dataFormat : {37u, 39u}) {
        SCOPED_TRACE(dataFormat);
        Photograph photo(dataFormat, LampScene, view.iso);
        tagAdjustmentParameters& record = photo.record;
        const uint16_t wholeWidth = record.usWidth;
        if (view.cropped) {
            // At a width of 1600 the crop runs from 100 to 1200 and is 1100 wide. The patch begins
            // at 0.18 of the width, 288, so it lies wholly inside.
            record.usCropLeft = record.usWidth / 16;
            record.usCropRight = record.usWidth * 3 / 4;
            record.usWidth = record.usCropRight - record.usCropLeft;
        }
        record.usOrientation = view.orientation;
        // Orientations above 4 swap the axes, so the size asked for is swapped as well. For output
        // modes and the next strip the record keeps the unturned size.
        if (view.orientation > 4 && !IsOutputMode(view.mode) && view.mode != MODE_NEXT_STRIP) {
            std::swap(record.usWidth, record.usHeight);
        }
        // The zoom covers half the width and height of the picture that is there. At high ISO that
        // picture is a third as wide, so the divisor is 6: of 6000 columns 2000 remain, and the
        // zoom takes 1000.
        const int part = view.iso >= 800 ? 2 * kSmaller : 2;
        record.usZoomRight = record.usOption124 = static_cast<uint16_t>(record.usWidth / part);
        record.usZoomBottom = record.usOption125 = static_cast<uint16_t>(record.usHeight / part);
        record.srValue101 = {100, 1};
        const tagAdjustmentParameters asked = record;

        ASSERT_EQ(photo.Measure(E_SELF_ADJ_AUTO_AT_POINT, view.mode, kTinted), 0);
        // The range of -3 to 1 is far from the wall's 10, so a place that is turned or scaled
        // wrongly shows up here.
        EXPECT_NEAR(record.srColorExposure.iNumerator, -1, 2);  // of the wall it would be 10
        record = asked;
        ASSERT_EQ(photo.Measure(E_SELF_ADJ_DEFRINGE, view.mode, kTinted), 0);
        EXPECT_NEAR(record.usDefringeHue1, 7, 1);  // orange
        record = asked;
        ASSERT_EQ(photo.Measure(E_SELF_ADJ_GRAY_BALANCE, view.mode, kTinted), 0);
        // The crop goes back to the whole width, since Develop looks the place up there. The
        // record is not restored this time, because the balance just measured is what the develop
        // has to use.
        record.usCropLeft = 0, record.usCropRight = wholeWidth;
        const uint8_t* pixel = photo.Develop(kTinted);
        EXPECT_NEAR(pixel[0], pixel[1], 3);
        EXPECT_NEAR(pixel[2], pixel[1], 3);
    }
}

TEST(GreyBalance, WorksOnComposedPictures) {
    // The white corner is far from the patch. It gives the composition something much brighter
    // than the place that is picked.
    auto scene = [](float x, float y) { return x > 0.8f && y < 0.3f ? Light{1, 1, 1} : LampScene(x, y); };
    for (uint32_t dataFormat : {37u, 39u}) {
        SCOPED_TRACE(dataFormat);
        Photograph photo(dataFormat, scene);
        ASSERT_EQ(photo.Compose(), 2);
        ASSERT_EQ(photo.Measure(E_SELF_ADJ_GRAY_BALANCE, MODE_PREVIEW, kTinted), 0);
        // The lamp's light has more red than blue, so evening them out needs the smaller factor
        // for red.
        EXPECT_LT(photo.record.usColorAdjustR, photo.record.usColorAdjustB);
        photo.user.SendOnly({});  // the window has learnt it, too
        const uint8_t* pixel = photo.Develop(kTinted);
        EXPECT_NEAR(pixel[0], pixel[1], 3);
        EXPECT_NEAR(pixel[2], pixel[1], 3);
    }
}

// Lenses leave seams of colour where light meets dark.
TEST(Fringes, LoseTheirColour) {
    constexpr Place kViolet = {0.25f, 0.5f}, kGreen = {0.75f, 0.5f}, kRed = {0.5f, 0.1f};
    // The seams are 0.04 wide and stand where the bright outer parts meet the dark middle. They
    // are tested before the red band, so they run through it to the top. The band holds honest
    // colour that has to survive.
    auto scene = [=](float x, float y) {
        if (std::abs(x - kViolet.x) < 0.02f) return Light{0.5f, 0.3f, 0.6f};
        if (std::abs(x - kGreen.x) < 0.02f) return Light{0.35f, 0.55f, 0.4f};
        if (y < 0.2f) return Light{0.7f, 0.2f, 0.2f};
        return x < kViolet.x || x > kGreen.x ? Light{0.8f, 0.8f, 0.8f} : Light{0.1f, 0.1f, 0.1f};
    };
    for (uint32_t dataFormat : {37u, 39u}) {
        SCOPED_TRACE(dataFormat);
        Photograph photo(dataFormat, scene);
        // The spread between the largest and the smallest channel, which is 0 for a neutral grey.
        // The samples are copied before the next develop overwrites them.
        auto strength = [&](Place place) {
            const uint8_t* pixel = photo.Develop(place);
            const auto [least, most] = std::minmax({pixel[0], pixel[1], pixel[2]});
            return most - least;
        };
        photo.record.usDefringeHue2 = 5;  // not that of the violet
        const int violet = strength(kViolet), green = strength(kGreen), red = strength(kRed);
        photo.user.SendOnly({});
        ASSERT_EQ(photo.Measure(E_SELF_ADJ_DEFRINGE, MODE_PREVIEW, kViolet), 0);
        // The violet sets the bit of value 2. Picking the green later adds the bit of value 1,
        // giving 3, so the second pick must not switch off the first.
        EXPECT_EQ(photo.record.usDefringeFlags, 2);
        photo.user.SendOnly({EAdjustmentParameters::usDefringeFlags});  // the window has learnt the hue
        // A spread of 80 has to fall below 60. The green was not picked yet and may move by 2 at
        // most.
        EXPECT_LT(strength(kViolet), violet * 3 / 4);
        EXPECT_NEAR(strength(kGreen), green, 2);
        photo.user.SendOnly({});
        ASSERT_EQ(photo.Measure(E_SELF_ADJ_DEFRINGE, MODE_PREVIEW, kGreen), 0);
        EXPECT_EQ(photo.record.usDefringeFlags, 3);
        EXPECT_LT(strength(kViolet), violet * 3 / 4);
        EXPECT_LT(strength(kGreen), green * 3 / 4);
        EXPECT_NEAR(strength(kRed), red, 2);
    }
}

// Dark and bright pictures come nearer to a mid grey, ordinary ones stay near it.
TEST(AutomaticValues, MakeTheNextDevelopBetter) {
    for (uint32_t dataFormat : {37u, 39u}) {
        for (uint32_t mode : {MODE_PREVIEW, MODE_OUTPUT_8}) {  // the second one measures what was developed
            for (float stops : {-2.0f, 0.0f, 1.5f}) {
                SCOPED_TRACE(testing::Message() << dataFormat << ", mode " << mode << ", " << stops);
                Photograph photo(dataFormat, LakeScene(), 100, stops);
                // Averages the brightest channel over the developed picture and tells how far that
                // is from 118, on either side.
                auto distance = [&] {
                    photo.Develop({});
                    double sum = 0;
                    const std::vector<uint8_t>& samples = photo.user.output;
                    for (size_t i = 0; i + 2 < samples.size(); i += 3) {
                        sum += std::max({samples[i], samples[i + 1], samples[i + 2]});
                    }
                    return std::abs(sum / static_cast<double>(samples.size() / 3) - 118);
                };
                const double before = distance();
                photo.user.SendOnly({});
                ASSERT_EQ(photo.Measure(E_SELF_ADJ_AUTO, mode), 0);
                const double after = distance();
                // A picture that was 60 away has to come within 48. One that was only 10 away may
                // drift, but has to stay within 20, as a good picture leaves little to improve.
                EXPECT_LT(after, std::max(before * 0.8, 20.0));
            }
        }
    }
}

// The tones of a series are measured, too, and belong to its values. They are those of all of it: a lamp beside the
// crop counts.
TEST(AutomaticValues, OfComposedPicturesComeWithTheirTones) {
    auto scene = [](float x, float y) { return x > 0.9f && y < 0.1f ? Light{1, 1, 1} : Light{0.4f, 0.4f, 0.4f}; };
    constexpr Place kWall = {0.5f, 0.5f};
    for (uint32_t dataFormat : {37u, 39u}) {
        // The whole picture and the single point lead to different tones, so the wall has its own
        // expected grey for both kinds.
        for (const auto& [kind, grey] : {std::pair(E_SELF_ADJ_AUTO, 170), {E_SELF_ADJ_AUTO_AT_POINT, 120}}) {
            SCOPED_TRACE(testing::Message() << dataFormat << ", kind " << kind);
            Photograph photo(dataFormat, scene);
            ASSERT_EQ(photo.Compose(), 2);
            photo.user.SendOnly({});
            photo.Develop({});
            photo.user.SendOnly({});
            const uint16_t all = photo.record.usCropRight;
            // The crop ends at 0.75 of the width and the lamp begins at 0.9, so the lamp is
            // outside while measuring. The full crop returns before the develop, so that the wall
            // is looked up in the whole picture.
            photo.record.usCropRight = photo.record.usWidth = photo.record.usWidth * 3 / 4;
            ASSERT_EQ(photo.Measure(kind, MODE_PREVIEW, kWall), 0);
            photo.record.usCropRight = all;
            EXPECT_NEAR(photo.Develop(kWall)[1], grey, 10);
        }
    }
}

// Monochrome has tones of its own.
TEST(AutomaticValues, OfMonochromeLeaveTheColoursOfAComposition) {
    // The strong colour makes a change of tones show in the samples, which have to stay equal to
    // the last byte.
    Photograph photo(37, FlatScene({0.1f, 0.25f, 0.9f}));
    ASSERT_EQ(photo.Compose(), 2);
    photo.Develop({});
    const std::vector<uint8_t> before = photo.user.output;
    for (E_SELF_ADJ kind : {E_SELF_ADJ_AUTO_MONO, E_SELF_ADJ_AUTO_AT_POINT_MONO}) {
        photo.user.SendOnly({});
        ASSERT_EQ(photo.Measure(kind, MODE_PREVIEW, kTinted), 0);
        photo.user.SendOnly({});
        photo.Develop({});
        EXPECT_TRUE(photo.user.output == before) << kind;
    }
}

// Then only the tones are new.
TEST(AutomaticValues, LeaveWhatWasDevelopedOfAComposition) {
    Photograph photo(37, LakeScene());
    ASSERT_EQ(photo.Compose(), 2);
    photo.user.SendOnly({});
    photo.Develop({});
    ASSERT_EQ(photo.Measure(E_SELF_ADJ_AUTO, MODE_OUTPUT_8), 0);
    int runs = 0;
    // Watching starts after the measurement, so that just the stages of the next develop are
    // counted. None of this kind may run, as the composition developed before is still good.
    photo.stages.Watch<FIPERequestZt7Stage3>([&](auto&, bool) { ++runs; });
    photo.Develop({});
    EXPECT_EQ(runs, 0);
}

// Whoever has them switched on finds them in the window's settings.
TEST(AutomaticValues, StayWhenTheyAreSwitchedOff) {
    Photograph photo(37, FlatScene({0.2f, 0.2f, 0.2f}));
    const int before = photo.Develop({})[1];
    // Switched on for the measurement and off again before the develop, so the brighter picture
    // can come only from values that stayed behind.
    photo.record.bAutoFirstStrip = 1;
    photo.user.SendOnly({EAdjustmentParameters::bAutoFirstStrip});
    ASSERT_EQ(photo.Measure(E_SELF_ADJ_AUTO, MODE_DEVELOP), 0);
    photo.record.bAutoFirstStrip = 0;
    photo.user.SendOnly({EAdjustmentParameters::bAutoFirstStrip});
    EXPECT_GT(photo.Develop({})[1], before + 30);
}

// A zoom shows the sensor's own pixels, so what is picked there is smaller. A composition is measured in a copy of its
// own, but as much of it counts.
TEST(AutomaticValues, OfAPointAreThoseOfASmallSpot) {
    struct Case {
        int percent;        // of a zoom; 0 for a preview
        float size;         // of a dark thing on a bright wall, in widths of the picture
        int one, composed;  // exposure, in tenths
    };
    // In a preview the spot of 0.11 fills what is measured and asks for more exposure, 7 tenths,
    // while at 0.04 the bright wall prevails with -6. A zoom of 12 percent still behaves like the
    // preview, but at 100 percent the same small spot is enough for 7 again.
    for (const Case& c : {Case{0, 0.11f, 7, -12}, {0, 0.04f, -6, -20}, {12, 0.04f, -6, -20}, {100, 0.04f, 7, -13}}) {
        for (bool composed : {false, true}) {
            SCOPED_TRACE(testing::Message() << c.percent << " %, composed: " << composed);
            Photograph photo(37, [&](float x, float y) {
                // Half the size across and three quarters of it down, which makes a square in a
                // picture of 3 to 2.
                const bool dark = std::abs(x - kTinted.x) < c.size / 2 && std::abs(y - kTinted.y) < c.size * 3 / 4;
                return dark ? Light{0.15f, 0.15f, 0.15f} : Light{0.7f, 0.7f, 0.7f};
            });
            if (composed) photo.Compose();
            // At 100 percent this is half the width, at 12 percent 360 of 6000 columns. For a
            // preview it comes to 0.
            photo.record.usZoomRight = photo.record.usOption124 = photo.record.usWidth * c.percent / 200;
            photo.record.usZoomBottom = photo.record.usOption125 = photo.record.usHeight * c.percent / 200;
            photo.record.srValue101 = {c.percent, 1};
            ASSERT_EQ(photo.Measure(E_SELF_ADJ_AUTO_AT_POINT, c.percent ? MODE_ZOOM : MODE_PREVIEW, kTinted), 0);
            EXPECT_NEAR(photo.record.srColorExposure.iNumerator, composed ? c.composed : c.one, 1);
        }
    }
}

// High ISO leaves a smaller picture, and only that is measured, also when it has just been made.
TEST(AutomaticValues, AreTheSameWhenAskedForAgain) {
    for (uint32_t dataFormat : {37u, 39u}) {
        for (uint16_t frames : {1, 2}) {
            SCOPED_TRACE(testing::Message() << dataFormat << ", frames: " << frames);
            RealStages stages(dataFormat);
            EngineUser& user = stages.user;
            user.camera.captureISO = user.camera.sensorISO = kHighISO;
            for (uint16_t frame = 1; frame <= frames; ++frame) {
                // The second frame gets an eighth of the first one's exposure time, so the two
                // make a series of different brightness. A single frame is not composed at all.
                user.camera.exposureTime = frame == 1 ? 4000 : 500;
                stages.Photograph(LakeScene(), 1);
                if (frames > 1) {
                    ASSERT_EQ(user.Compose(frame, frames), frame == frames ? 2 : 0);
                }
            }
            // The develop now measures by itself. The first one has to make its picture before it
            // can, the second finds it ready, and both must give the same bytes.
            user.record.bAutoFirstStrip = 1;
            ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
            const std::vector<uint8_t> first = user.output;
            ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
            EXPECT_TRUE(user.output == first);
        }
    }
}

// Film grain is no light.
TEST(AutomaticValues, OfMonochromePicturesIgnoreTheGrain) {
    for (E_SELF_ADJ kind : {E_SELF_ADJ_AUTO_MONO, E_SELF_ADJ_AUTO_AT_POINT_MONO}) {
        int exposures[2] = {};
        for (bool grain : {false, true}) {
            Photograph photo(37, LakeScene());
            photo.record.usProcessMode = 1;
            photo.record.bGrain = grain;
            // Developed with the grain first, because measuring in an output mode looks at what
            // was developed. Grain that got into the measurement would part the two exposures.
            photo.Develop({});
            photo.user.SendOnly({});
            ASSERT_EQ(photo.Measure(kind, MODE_OUTPUT_8, {0.3f, 0.3f}), 0);
            exposures[grain] = photo.record.srMonoExposure.iNumerator;
        }
        EXPECT_NEAR(exposures[1], exposures[0], 1);
    }
}

}  // namespace
