/*
 * Checks which part of the sensor reaches the stages when a caller asks for a loupe or a zoom. The
 * fixture fills the raw data with samples that hold their own position. Witness lets Origin read
 * the area back from the samples that two of the stages receive, and then leaves the work to
 * StandInExecutor. The tests compare this area with the part that was asked for, in four
 * orientations, and make sure that requests with different zoom factors don't get each other's
 * picture.
 */
#include <gtest/gtest.h>

#include <functional>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "tests/kit/EngineUser.h"
#include "tests/kit/StandInExecutor.h"
#include "tests/kit/TempFolder.h"

namespace {

using Field = EAdjustmentParameters;

// The part of a plane that a map shows, when each of its samples says where it comes from: column + row x 4096.
template <class Pixel, class Sample>
FRect Origin(const FPixmapTemplate<Pixel>& map, Sample sample) {
    // 8195 is 2 x 4096 + 3, so it comes from column 3 of row 2. This needs columns below 4096, and
    // a float holds such whole numbers exactly up to 16,777,216.
    int first = static_cast<int>(sample(*map.PixelAt(0, 0)));
    int left = first % 4096, top = first / 4096;
    for (int y = 0; y < map.GetRows(); ++y) {
        for (int x = 0; x < map.GetCols(); ++x) {
            // One sample out of place is enough: the map is then no plain cut-out of the plane,
            // and a default FRect comes back.
            if (static_cast<int>(sample(*map.PixelAt(x, y))) != left + x + (top + y) * 4096) return {};
        }
    }
    return {left, top, left + map.GetCols(), top + map.GetRows()};
}

// Notes which part of the sensor the stages of a loupe and of a zoom work on.
class Witness : public StandInExecutor {
public:
    // Static, as the factory makes the Witness and the tests never hold that object. The values
    // stay until a later request replaces them, so a test has to clear them first.
    static inline FRect sm_Colour, sm_Blue;
    // Has to run before the engine gets its executor. The destructor of the fixture undoes it.
    static void Install() {
        sm_pFactory = []() -> FIIPEngine2* { return new Witness; };
    }

private:
    // The casts rest on the type checked just before them. Red gives the place among the coarser
    // colour samples, while blue has a plane of its own that can be twice as fine each way.
    FAsync::State Process(FIPERequest& request) override {
        if (request.Type() == FIPERequest::Stage1) {
            const auto& stage = static_cast<FIPERequestZt7Stage1&>(request);
            sm_Colour = Origin(*stage.m_pPreprocessImage, [](const FPixelClassFlt32RGB& p) { return p.r; });
        } else if (request.Type() == FIPERequest::Stage2B) {
            const auto& stage = static_cast<FIPERequestZt7Stage2B&>(request);
            sm_Blue = Origin(*stage.m_pPreprocessedBlue, [](float p) { return p; });
        }
        return StandInExecutor::Process(request);
    }
};

// With low set there is one blue sample to one of each other colour, otherwise there are four.
struct Sensor {
    const SensorProfile* profile;
    uint32_t dataFormat;
    bool low = false;
};

class Windows : public testing::TestWithParam<Sensor> {
protected:
    // Members are initialised in the order of their declaration, so m_Library exists when
    // EntriesOf uses it. The comma operator puts Witness::Install ahead of the constructor of
    // user.
    Windows()
        : m_Library(*GetParam().profile), user((Witness::Install(), EntriesOf(m_Library)), GetParam().dataFormat) {
        tagDllCapabilityData capability;
        EXPECT_EQ(user.engine.initialize(ENGINE_HANDSHAKE, &capability, m_Spill.Path().c_str()), 0);
        user.camera = SyntheticCamera(GetParam().dataFormat, SyntheticCamera::Frame::Tiny, GetParam().low);
        const std::vector<uint8_t> calibration = user.camera.CalibrationData();
        std::copy(calibration.begin(), calibration.end(), user.calibration.begin());
        user.record.uiImageSizeMode = GetParam().low ? 4 : 1;
        // The active area includes its last column and row, hence the + 1: columns 10 to 109 are
        // 100 columns.
        user.record.usCropRight = static_cast<uint16_t>(user.camera.active.right + 1 - user.camera.active.left);
        user.record.usCropBottom = static_cast<uint16_t>(user.camera.active.bottom + 1 - user.camera.active.top);

        // A cell holds a colour sample, a zero and scale x scale blue samples, row by row. With
        // scale 2 the cell at x = 3, y = 5 gets 20483 (3 + 5 x 4096), 0, and then 40966, 40967,
        // 45062 and 45063, which are the blue columns 6 and 7 of rows 10 and 11.
        float* sample = user.raw.data();
        for (int y = 0; y < user.camera.rows / scale; ++y) {
            for (int x = 0; x < user.camera.columns / scale; ++x) {
                *sample++ = static_cast<float>(x + y * 4096);
                *sample++ = 0;
                for (int i = 0; i < scale * scale; ++i) {
                    *sample++ = static_cast<float>(scale * x + i % scale + (scale * y + i / scale) * 4096);
                }
            }
        }
    }
    ~Windows() override { Witness::Uninstall(); }

    const int scale = GetParam().low ? 1 : 2;  // blue samples to one of the other colours, each way
    TempFolder m_Spill;
    EngineLibrary m_Library;

public:
    // Declared last and so destroyed first, while the library and the spill folder still exist.
    EngineUser user;
};
// gtest needs unique names, and "Low" keeps apart the sensors that share a profile and a format.
INSTANTIATE_TEST_SUITE_P(, Windows,
                         testing::Values(Sensor{&kPellionProfile, 37}, Sensor{&kCorvelProfile, 39},
                                         Sensor{&kCorvelProfile, 41}, Sensor{&kPellionProfile, 37, true},
                                         Sensor{&kCorvelProfile, 39, true}),
                         [](const auto& sensor) {
                             return std::string(sensor.param.profile->name) + std::to_string(sensor.param.dataFormat) +
                                    (sensor.param.low ? "Low" : "");
                         });

// The stages get what lies around the wanted part, and the caller gets that part, turned.
TEST_P(Windows, ShowPartsOfThePicture) {
    const SyntheticCamera::Area active = user.camera.active;
    const int columns = active.right + 1 - active.left, rows = active.bottom + 1 - active.top;
    // The four corners, where the picture ends at two sides of the part, and one part inside at
    // odd coordinates. Right and bottom lie just outside, so each part is 200 x 100.
    const FRect parts[] = {{0, 0, 200, 100},
                           {columns - 200, 0, columns, 100},
                           {0, rows - 100, 200, rows},
                           {columns - 200, rows - 100, columns, rows},
                           {101, 103, 301, 203}};
    struct {
        uint16_t orientation;
        std::function<FRect(const FRect&)> turn;  // as the caller sees it
    } const views[] = {
        {1, [&](const FRect& r) { return r; }},
        {6, [&](const FRect& r) { return FRect(rows - r.GetBottom(), r.GetLeft(), rows - r.GetTop(), r.GetRight()); }},
        {3,
         [&](const FRect& r) {
             return FRect(columns - r.GetRight(), rows - r.GetBottom(), columns - r.GetLeft(), rows - r.GetTop());
         }},
        {8,
         [&](const FRect& r) {
             // A quarter turn the other way: {0, 0, 200, 100} is seen at {0, columns - 200, 100,
             // columns}.
             return FRect(r.GetTop(), columns - r.GetRight(), r.GetBottom(), columns - r.GetLeft());
         }},
    };
    for (const auto& view : views) {
        for (const FRect& part : parts) {
            const FRect seen = view.turn(part);
            for (uint32_t mode : {view.orientation < 4 ? MODE_LOUPE : MODE_LOUPE_3, MODE_ZOOM}) {
                SCOPED_TRACE(testing::Message() << "mode " << mode << ", orientation " << view.orientation << ", from "
                                                << part.GetLeft() << ", " << part.GetTop());
                // A loupe is placed on the sensor, a zoom in the turned picture.
                const FRect& asked = mode == MODE_ZOOM ? seen : part;
                user.record.usOrientation = view.orientation;
                user.record.usWidth = static_cast<uint16_t>(asked.GetCols());
                user.record.usHeight = static_cast<uint16_t>(asked.GetRows());
                user.record.usOption122 = user.record.usZoomLeft = static_cast<uint16_t>(asked.GetLeft());
                user.record.usOption123 = user.record.usZoomTop = static_cast<uint16_t>(asked.GetTop());
                user.record.usOption124 = user.record.usZoomRight = static_cast<uint16_t>(asked.GetRight());
                user.record.usOption125 = user.record.usZoomBottom = static_cast<uint16_t>(asked.GetBottom());
                // Cleared, so that areas left by the request before can't pass for those of this
                // one.
                Witness::sm_Blue = Witness::sm_Colour = {};
                ASSERT_EQ(user.Develop(mode), 0);
                // These are the fields that the loop changes; one that is added above has to be
                // named here as well. The call comes after Develop, so the very first request is
                // made without this list.
                user.SendOnly({Field::usWidth, Field::usHeight, Field::usOrientation, Field::usZoomLeft,
                               Field::usZoomTop, Field::usZoomRight, Field::usZoomBottom, Field::usOption122,
                               Field::usOption123, Field::usOption124, Field::usOption125});
                // Three bytes a pixel, which makes 60,000 for each of the parts.
                EXPECT_EQ(user.output.size(), static_cast<size_t>(seen.GetCols() * 3 * seen.GetRows()));

                const FRect blue = Witness::sm_Blue, colour = Witness::sm_Colour;
                // A part counts from the corner of the active area, the witnessed rectangles from
                // that of the sensor. The stages may get more than the part but not less, hence
                // the inequalities.
                EXPECT_LE(blue.GetLeft(), active.left + part.GetLeft());
                EXPECT_LE(blue.GetTop(), active.top + part.GetTop());
                EXPECT_GE(blue.GetRight(), active.left + part.GetRight());
                EXPECT_GE(blue.GetBottom(), active.top + part.GetBottom());
                // Both planes have to show the same piece of the sensor. With scale 2 the blue
                // edges are therefore even: if sensor column 101 is wanted, blue begins at 100 or
                // before.
                EXPECT_EQ(blue, FRect(scale * colour.GetLeft(), scale * colour.GetTop(), scale * colour.GetRight(),
                                      scale * colour.GetBottom()));
            }
        }
    }
}

// Only the zoom factor differs: what the first request left behind is of no use to the second.
TEST_P(Windows, NeverShowAnotherZoom) {
    user.record.usWidth = user.record.usOption124 = user.record.usZoomRight = 200;
    user.record.usHeight = user.record.usOption125 = user.record.usZoomBottom = 100;
    // Returns the output by value, so a later request can't alter what was kept for the
    // comparison.
    auto develop = [&](int percent) {
        user.record.srValue101 = {percent, 1};
        EXPECT_EQ(user.Develop(MODE_ZOOM), 0);
        return user.output;
    };
    const std::vector<uint8_t> first = develop(100), second = develop(50);
    user.SendOnly({Field::srValue101});
    EXPECT_NE(first, second);
    // Both of these requests follow one with the other factor, and each has to give the very bytes
    // of the first time.
    EXPECT_EQ(develop(100), first);
    EXPECT_EQ(develop(50), second);
}

}  // namespace
