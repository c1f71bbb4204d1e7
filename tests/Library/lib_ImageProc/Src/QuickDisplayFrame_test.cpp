/*
 * Checks the frame that a quick display is developed in, and the part of it that is shown.
 * TakeFrame runs the two steps in order: Take works out the general geometry, then
 * SetQuickDisplayFrame sets the frame for the display on the same geometry object. The tests read
 * m_szReduced for the frame, m_rcTrim for the shown part before turning and m_szDelivered for its
 * size after turning, or compare the error. Besides a table of single cases, one test sweeps
 * through the widths of the display.
 */
#include "Library/lib_ImageProc/Src/QuickDisplayFrame.h"

#include <gtest/gtest.h>

#include "tests/Library/lib_ImageProc/Src/AskedPicture.h"

// These stand in the global namespace, beside the types they print, because gtest and
// testing::PrintToString look for them there.
static void PrintTo(const FRect& r, std::ostream* out) {
    *out << r.GetLeft() << ", " << r.GetTop() << ", " << r.GetRight() << ", " << r.GetBottom();
}
static void PrintTo(const FSize& s, std::ostream* out) { *out << s.GetCols() << " x " << s.GetRows(); }

namespace {

// Answers the error that the request failed with, or 0.
uint32_t TakeFrame(AskedPicture& s) {
    // The second step needs the geometry of the first and is left out when that one fails. It
    // reports failure by an exception, which becomes a plain code here, so that the tests can
    // compare both steps in the same way.
    if (const uint32_t error = s.Take()) return error;
    try {
        SetQuickDisplayFrame(s.request, s.settings, s.geometry);
    } catch (const StageFailure& failure) {
        return failure.errorCode;
    }
    return 0;
}

TEST(QuickDisplayFrame, ShowsTheCropOfTheCamera) {
    // An empty rectangle, which marks the cases that leave the crop of the AskedPicture alone.
    constexpr FRect kAll;
    const struct {
        // On a large display the whole picture gets 1024 columns, whatever its format. Format 37
        // has a picture of 5424 columns in a frame of 5888, so the frame becomes 5888 x 1024 /
        // 5424 = 1112 columns wide. A crop is shown at the same scale: the one that begins at row
        // 644 starts 121 rows below the picture's 15, at 136.
        uint32_t dataFormat;
        bool low;
        FRect crop;
        uint16_t orientation;
        FSize wanted, frame;
        FRect shown;
    } cases[] = {
        {37, false, kAll, 1, {1112, 741}, {1112, 713}, {40, 15, 1064, 697}},
        {35, false, kAll, 1, {1024, 682}, {1112, 694}, {40, 5, 1064, 687}},
        {39, false, kAll, 1, {1112, 741}, {1101, 740}, {38, 29, 1062, 711}},
        {41, false, kAll, 1, {1112, 741}, {1039, 694}, {7, 6, 1031, 688}},
        {37, true, {4, 0, 2708, 1808}, 1, {1112, 741}, {1112, 713}, {42, 15, 1063, 697}},
        {37, false, {0, 644, 5424, 2972}, 3, {1112, 477}, {1112, 713}, {40, 136, 1064, 576}},   // 7:3
        {37, false, {0, 284, 5424, 3332}, 1, {1112, 624}, {1112, 713}, {40, 68, 1064, 644}},    // 16:9
        {37, false, {304, 0, 5120, 3616}, 8, {780, 1039}, {1112, 713}, {98, 15, 1007, 697}},    // 4:3
        {39, false, {520, 0, 5672, 4128}, 1, {1112, 891}, {1101, 740}, {124, 29, 976, 711}},    // 5:4
        {39, false, {856, 256, 5336, 3872}, 1, {1112, 897}, {1101, 740}, {179, 71, 920, 669}},  // the smaller picture's
        {39, false, {384, 256, 5808, 3872}, 1, {1112, 741}, {1101, 740}, {101, 71, 998, 669}},
        // Small displays have the wanted size.
        {37, false, kAll, 1, {600, 400}, {652, 418}, {23, 8, 623, 408}},
        {37, false, kAll, 6, {400, 600}, {652, 418}, {23, 8, 623, 408}},
        {41, false, {904, 0, 4520, 3616}, 1, {500, 500}, {762, 510}, {130, 4, 630, 504}},
        {37, false, kAll, 1, {600, 200}, {328, 210}, {11, 4, 312, 204}},
    };
    for (const auto& c : cases) {
        AskedPicture s(c.dataFormat, MODE_QUICK_DISPLAY, c.low);
        SCOPED_TRACE(testing::Message() << c.dataFormat << ", crop from " << c.crop.GetLeft() << ", " << c.crop.GetTop()
                                        << " into " << c.wanted.GetCols());
        if (c.crop != kAll) s.request.m_rcCrop = c.crop;
        s.request.m_szOutput = c.wanted;
        s.record.usOrientation = c.orientation;
        ASSERT_EQ(TakeFrame(s), 0u);
        EXPECT_EQ(s.geometry.m_szReduced, c.frame);
        EXPECT_EQ(s.geometry.m_rcTrim, c.shown);
        const FSize size(c.shown.GetCols(), c.shown.GetRows());
        // Orientations from 5 on turn by a quarter, so the delivered size has its sides swapped,
        // while m_rcTrim stays unturned.
        EXPECT_EQ(s.geometry.m_szDelivered, c.orientation < 5 ? size : FSize(size.GetRows(), size.GetCols()));
    }
}

// Whatever the caller has room for, and however it rounded the size that the crop has there.
TEST(QuickDisplayFrame, FitsBothSides) {
    constexpr FRect kCrops[] = {
        {0, 644, 5424, 2972}, {0, 284, 5424, 3332}, {0, 0, 5424, 3616}, {304, 0, 5120, 3616}, {904, 0, 4520, 3616}};
    for (const FRect& crop : kCrops) {
        for (int columns = 10; columns <= 1112; ++columns) {
            // Rounded down here, whereas the turned room below gets one row more, and the third
            // has just half the height, so that the rows and not the columns set the scale.
            const int rows = columns * crop.GetRows() / crop.GetCols();
            for (const auto& [room, orientation] :
                 {std::pair(FSize(columns, rows), 1), {FSize(rows + 1, columns), 6}, {FSize(columns, rows / 2), 3}}) {
                AskedPicture s(37, MODE_QUICK_DISPLAY);
                s.request.m_rcCrop = crop;
                s.request.m_szOutput = room;
                s.record.usOrientation = static_cast<uint16_t>(orientation);
                ASSERT_EQ(TakeFrame(s), 0u);
                const FSize& size = s.geometry.m_szDelivered;
                // ASSERT ends the test at the first size that does not fit; otherwise a single
                // mistake could be reported for thousands of sizes.
                ASSERT_TRUE(size.GetCols() <= room.GetCols() && size.GetRows() <= room.GetRows())
                    << testing::PrintToString(size) << " in " << testing::PrintToString(room);
                // Below 1024 columns the width has to be used to the last pixel. From there on a
                // narrower crop keeps the scale of the whole picture and may leave room: in the
                // table above a 5:4 crop gets 852 of 1112 columns.
                if (orientation == 1 && columns < 1024) {
                    ASSERT_EQ(size.GetCols(), columns);
                }
            }
        }
    }
}

TEST(QuickDisplayFrame, RefusesWhatItCannotShow) {
    // The edges include the last column and row: {0, 0, 5423, 3615} is a picture of 5424 x 3616
    // that begins in the corner of the frame, which is allowed.
    auto active = [](std::vector<int32_t> edges) {
        return [=](AskedPicture& s) { s.camera.calibration.Matrix<int32_t>("ActiveImageArea", {4}, edges); };
    };
    const struct {
        const char* what;
        std::function<void(AskedPicture&)> spoil;
        uint32_t error;
    } cases[] = {
        {"nothing wrong", [](AskedPicture&) {}, 0},
        {"a crop that no camera makes",
         [](AskedPicture& s) {
             s.request.m_rcCrop = {0, 0, 1250, 1000};
         },
         2},
        {"an upright crop",
         [](AskedPicture& s) {
             s.request.m_rcCrop = {0, 0, 2000, 3000};
         },
         2},
        {"a crop without rows",
         [](AskedPicture& s) {
             s.request.m_rcCrop = {0, 9, 2000, 9};
         },
         2},
        {"a display of one pixel",
         [](AskedPicture& s) {
             s.request.m_szOutput = {1, 1};
         },
         2},
        {"a picture at the edge of the frame", active({0, 0, 5423, 3615}), 0},
        {"a small picture", active({216, 80, 2000, 1500}), 2},
        {"a picture that is taller than the frame",
         [&](AskedPicture& s) {
             // This picture takes up all 3776 rows of the frame. The crop is set to 5200 x 2232,
             // about the 7:3 that the table above accepts, so that the error comes from the
             // picture and not from the shape of the crop.
             active({216, 0, 5415, 3775})(s);
             s.request.m_rcCrop = {0, 644, 5200, 2876};
         },
         2},
    };
    for (const auto& c : cases) {
        AskedPicture s(37, MODE_QUICK_DISPLAY);
        c.spoil(s);
        EXPECT_EQ(TakeFrame(s), c.error) << c.what;
    }
}

}  // namespace
